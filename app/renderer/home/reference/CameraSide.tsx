/*
 * Puts a choice of who is on camera above the picker that belongs to it. The tab in view is
 * derived from the setup store at each render and a press writes back to that store, so no copy of
 * the choice is held here. TakesSide serves both the takes and the photo; its key makes it mount
 * anew between the two, so local state does not carry over.
 */
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { useAccount } from '../../account/accountStore.ts';
import { avatarsIn, useOwnAvatars } from '../../making/presenters/ownAvatars.ts';
import { PresenterWall } from './PresenterWall.tsx';
import { setupActions, useSetup } from './setupStore.ts';
import { TakesSide } from './TakesSide.tsx';

type Shown = 'presenters' | 'takes' | 'photo';
const look = 'h-[30px]! px-3! text-body! narrow:px-1! narrow:text-read!';

/** Who is seen in the film: somebody who is made to speak, the person themselves, or whoever is in a photo. */
export function CameraSide() {
  const { avatarFrom, camera } = useSetup();
  const hasServices = useAccount(({ account }) => account !== null);
  const hasOwn = useOwnAvatars(({ answer }) => avatarsIn(answer).length > 0);
  // The order decides: without an account the takes win whatever the store says, and camera 'copy'
  // wins over an avatarFrom of 'photo' left from earlier. Both 'own' and 'stock' come out as
  // 'presenters'.
  const shown: Shown = !hasServices || camera === 'copy' ? 'takes' : avatarFrom === 'photo' ? 'photo' : 'presenters';
  // The way back: 'presenters' has to become 'own' or 'stock' again, and whether the person has an
  // avatar settles which.
  const show = (next: Shown) =>
    next === 'takes'
      ? setupActions.choose('copy')
      : setupActions.choose('avatar', next === 'photo' ? 'photo' : hasOwn ? 'own' : 'stock');
  return (
    <section aria-label="Who’s on camera?" className="flex min-h-0 flex-1 flex-col gap-2.5">
      <header className="flex h-8 flex-none items-center justify-between gap-2">
        <h2 className="truncate text-body font-strong narrow:text-read">Who&apos;s on camera?</h2>
        {hasServices && (
          <TabList label="Who’s on camera?" value={shown} onChange={show}>
            <Tab value="presenters" className={look}>
              Presenters
            </Tab>
            <Tab value="takes" className={look}>
              Your takes
            </Tab>
            <Tab value="photo" className={look}>
              A photo
            </Tab>
          </TabList>
        )}
      </header>
      {shown === 'presenters' ? (
        <PresenterWall />
      ) : (
        <TakesSide key={shown} field={shown === 'photo' ? 'avatarImages' : 'takes'} />
      )}
    </section>
  );
}
