/*
 * Checks a typed link, has the person sign in, imports the video and makes it what the film
 * follows. `latest` ties the steps together: each fetch takes a number and `clearLink` raises it,
 * so late progress or errors of a dropped fetch are not shown.
 */
import type { LinkProgress } from '@vantora/studio-contracts/making/references.ts';
import { signInFor } from '../../account/signInFor.ts';
import { failureSentence } from '../../frame/reports.ts';
import { draftName } from './draftFiles.ts';
import { linkSource } from './linkSources.data.ts';
import { expectArrival, setupActions, useSetup } from './setupStore.ts';

const stages: Record<LinkProgress['at'], string> = {
  waiting: 'Looking for the video',
  downloading: 'Downloading the video',
  filming: 'Filming the project',
};

let latest = 0;

/** Fetches the video behind a link; it then is what the film follows. */
export const fetchLink = (text: string): Promise<void> => expectArrival(fetchNow(text));

async function fetchNow(text: string): Promise<void> {
  const typed = text.trim();
  const url = /^https?:\/\//i.test(typed) ? typed : `https://${typed}`;
  // Empty text, or a fetch already under way, ends this without a message.
  if (!typed || useSetup.getState().fetching !== null) return;
  const refusal = URL.canParse(url) ? linkSource(url).refusal : 'That isn’t a link.';
  if (refusal) return useSetup.setState({ linkError: refusal });
  // A sign-in that is declined or fails sets no error either.
  if (!(await signInFor('fetch the video').catch(() => false))) return;
  const mine = ++latest;
  useSetup.setState({ fetching: stages.waiting, linkError: null });
  const off = desktop.assets.onLinkProgress(({ at, done }) => {
    // A `done` of 0.42 while downloading reads "Downloading the video · 42%".
    if (mine === latest)
      useSetup.setState({ fetching: done === undefined ? stages[at] : `${stages[at]} · ${Math.round(done * 100)}%` });
  });
  try {
    const found = await desktop.assets.importLink({ url });
    if (mine !== latest || !found) return;
    // If keeping the file fails, the film does not follow it and the error is shown.
    await desktop.assets.keepDraftFiles(draftName, [found.path]);
    setupActions.follow({
      kind: 'link',
      path: found.path,
      url,
      items: [],
      ...(found.source && { project: found.source }),
    });
  } catch (failure) {
    if (mine === latest) useSetup.setState({ linkError: failureSentence(failure) });
  } finally {
    off();
    // An outdated fetch must not wipe the progress of a newer one.
    if (mine === latest) useSetup.setState({ fetching: null });
  }
}

export function clearLink(): void {
  if (useSetup.getState().fetching !== null) desktop.assets.stopLink().catch(console.warn);
  // From here on the running fetch no longer counts as the latest.
  latest += 1;
  useSetup.setState({ fetching: null, link: '', linkError: null });
}
