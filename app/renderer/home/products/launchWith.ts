import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { useChosenKit } from '../../composer/neighbours.ts';
import { joinAbilities, splitAbilities } from '../../composer/references/wordsAndTools.ts';
import { withoutBannerWords } from '../start/startBarActions.ts';
import { useStart } from '../start/startStore.ts';
import { launchRequest } from './launchVideo.ts';

const place = 'vna-home-launch';

/** The request that was written last, and the words that it was made from: another motion takes its place. */
interface Launch {
  request: string;
  words: string;
}

/** What stands in the prompt, without the request for a launch video around it. It outlives a reload, as the prompt does. */
function ownPrompt() {
  const { tokens, words } = splitAbilities(useStart.getState().words);
  const last = JSON.parse(localStorage.getItem(place) ?? 'null') as Launch | null;
  return { tokens, words: words.trim() === last?.request ? last.words : withoutBannerWords(words) };
}

const write = (words: string, tokens: readonly string[]) =>
  useStart.setState({ way: 'riff', words: joinAbilities(words, tokens), error: null });

/** Before another kind of film is asked for. */
export function takeBackLaunch(): void {
  const { tokens, words } = ownPrompt();
  write(words, tokens);
}

/** Writes the request for a launch video that moves like this, of all that stands in the prompt. */
export function useLaunchWith(): (motion: PromptReference) => void {
  const kit = useChosenKit(null)?.name;
  return (motion) => {
    const { tokens, words } = ownPrompt();
    const request = launchRequest(words, motion, kit);
    localStorage.setItem(place, JSON.stringify({ request: request.trim(), words } satisfies Launch));
    write(request, tokens);
  };
}
