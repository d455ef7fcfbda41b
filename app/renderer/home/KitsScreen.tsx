/*
 * Shows the brand kits in Home's frame and wires up the ways out of the page: a kit for the next
 * film, a new project with a kit, or words for the start bar. The page gets its handlers with
 * `void`, so nobody waits for them and each has to report its own failure.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { navigateTo } from '../frame/navigation/navigateTo.ts';
import type { HomeTarget } from '../frame/navigation/viewStore.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { startProject } from '../frame/project/newProject.ts';
import { failureSentence } from '../frame/reports.ts';
import { BrandKitsPage } from '../kits/BrandKitsPage.tsx';
import { chooseProjectKit } from '../kits/projectKits.ts';
import { HomeFrame } from './HomeFrame.tsx';
import { startBarActions } from './start/startBarActions.ts';

type KitsTarget = Extract<HomeTarget, { kind: 'kits' }>;

const tell = (sentence: string) => noticeChannel('home').showNotice(sentence, 'error');

async function writeOnHome(words: string) {
  // The words are handed over only once the way to Home has been taken; otherwise they are
  // dropped.
  if (await navigateTo({ kind: 'home' })) startBarActions.beginWith(words);
}

async function useForNextFilm(kitId: string) {
  const chosen = await chooseProjectKit(null, kitId);
  // A failed choice arrives as an answer with a message: it is told, and the page stays open.
  if (chosen.at === 'failed') tell(chosen.message);
  else await navigateTo({ kind: 'home' });
}

const startWith = (kitId: string) =>
  startProject(tell, {
    // The pick needs the project's folder, so it waits for `onMade`. If it fails, a notice says
    // so.
    onMade: (project: Folder) =>
      desktop.brandKits.pick(project, kitId).catch((failure: unknown) => tell(failureSentence(failure))),
  });

export function KitsScreen({ target }: { target: KitsTarget }) {
  return (
    <HomeFrame>
      <BrandKitsPage
        target={target}
        onUse={(kitId) => void useForNextFilm(kitId)}
        newProject={(kitId) => void startWith(kitId)}
        onStartInChat={(words) => void writeOnHome(words)}
      />
    </HomeFrame>
  );
}
