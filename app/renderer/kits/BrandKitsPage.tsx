/*
 * Chooses one of four views in a fixed order: the sign-in message, kit creation, one kit's page,
 * or the list. The open kit and the creating flag come from the kit store; an effect turns the
 * page's target into calls on that store. The list's query and scroll place are held here because
 * the list is unmounted while another view stands.
 */
import { useEffect, useState } from 'react';
import { useAccount } from '../account/accountStore.ts';
import { signInNow } from '../account/signInFor.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { closeKit, openKit, readKits, useKits } from './kitStore.ts';
import { KitListPage, ListMessage } from './list/KitListPage.tsx';
import { KitPageLoader, type KitPageWays } from './page/KitPage.tsx';
import { PictureViewer } from './sections/PictureViewer.tsx';
import { BrandKitCreation } from './start/BrandKitCreation.tsx';

/** Where the person was in the list, and what they looked for, outlive a visit to a kit. */
export function BrandKitsPage({ target, ...ways }: KitPageWays & { target: { kitId?: string } }) {
  const isSignedIn = useAccount(({ account }) => account?.state === 'signed-in');
  const isCreating = useKits(({ creating }) => creating);
  const kitId = useKits((kits) => kits.kitId);
  const [query, setQuery] = useState('');
  const [scrolledTo, setScrolledTo] = useState(0);
  // The target is compared by identity: a new object, even with the same kitId, first runs the
  // cleanup and then opens the kit again.
  useEffect(() => {
    if (isSignedIn) readKits();
    if (isSignedIn && target.kitId) void openKit(target.kitId);
    // Whoever goes elsewhere, or presses the page's own row once more, finds the list again.
    return closeKit;
  }, [isSignedIn, target]);

  // With kitId as its key the loader is mounted afresh for another kit, so no local state is
  // carried over.
  return (
    <main data-brand-kits-page data-agent-rest-frame className="flex min-w-0 flex-1 flex-col px-7 narrow:px-[22px]">
      {!isSignedIn ? (
        <SignedOut />
      ) : isCreating ? (
        <BrandKitCreation onStartInChat={ways.onStartInChat} />
      ) : kitId ? (
        <KitPageLoader key={kitId} {...ways} />
      ) : (
        <KitListPage query={query} onQuery={setQuery} scrolledTo={scrolledTo} onLeave={setScrolledTo} />
      )}
      <PictureViewer />
    </main>
  );
}

function SignedOut() {
  // A failed sign-in ends as a notice here, which is why the caller can drop the promise.
  const signIn = () =>
    signInNow().catch((failure: unknown) => noticeChannel('home').showNotice(failureSentence(failure), 'error'));
  return (
    <>
      <h1 className="cut-wide drag-region flex h-[92px] flex-none items-center text-hero low:h-20">Brand kits</h1>
      <ListMessage
        said="Your colours, type and logo, kept once and used in every video. Sign in to make a brand kit."
        act="Sign in"
        onAct={() => void signIn()}
      />
    </>
  );
}
