import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { attachFiles } from '../../composer/draft/attachFiles.ts';
import { neighbour } from '../../composer/neighbours.ts';
import type { Prompt } from '../../composer/prompt/usePrompt.tsx';
import { writePillToken } from '../../composer/references/promptReference.ts';
import { track } from '../../frame/reports.ts';
import type { HomePrompt } from '../../frame/screens/appParts.ts';
import { drawBoxEdge } from '../motion/drawBoxEdge.ts';
import { bannerDraft, withoutFirst } from './bannerDraft.ts';
import { addTokens, useStart } from './startStore.ts';

/** As it was last drawn; none while another way to begin, or another screen, is shown. */
let prompt: Prompt | undefined;
export function followStartPrompt(now: Prompt): () => void {
  prompt = now;
  return () => (prompt = undefined);
}

/** The words of every banner that was taken up: the next one replaces them. */
const bannerWords = new Set<string>();
export const withoutBannerWords = (words: string): string => withoutFirst(words, bannerWords);

interface StartBarActions extends HomePrompt {
  /** Asks for files of this computer. */
  pickIntoPrompt: () => void;
  /** Ways of working that the agent knows by name. */
  showSkills: () => void;
  /** The first words of a request; what the person has written already stands before them. */
  beginWith: (words: string) => void;
}

/** Puts things into the prompt on Home, from wherever they are picked. */
export const startBarActions: StartBarActions = {
  pickIntoPrompt: () => void chooseFiles().then((files) => files.length > 0 && put(attachFiles(null, files))),
  remixMoment(moment) {
    neighbour('ideas')?.momentPicked(moment, 'home');
    put([writePillToken({ t: 'moment', ...moment })]);
  },
  pickStyle: (style) => put([writePillToken({ t: 'style', ...style })]),
  pickTemplate(template) {
    track(`template_added:${template.section ?? ''}`);
    put([writePillToken({ t: 'template', ...template })]);
  },
  add: (reference) => put([writePillToken(reference)]),
  prefillBanner(prefill) {
    // Its own words may be there from before a reload.
    if (prefill.text) bannerWords.add(prefill.text);
    const { draft, photo } = bannerDraft(useStart.getState().words, prefill, bannerWords);
    useStart.setState({ way: 'riff', words: draft, error: null });
    if (photo) void prompt?.pickForSlot(photo, () => prompt?.focus());
    else requestAnimationFrame(() => prompt?.focus());
  },
  beginWith(words) {
    useStart.setState(({ words: own }) => ({
      way: 'riff',
      error: null,
      words: own.trim() ? `${own.trimEnd()}\n${words}` : words,
    }));
    requestAnimationFrame(() => prompt?.focus());
  },
  showSkills() {
    useStart.setState({ way: 'riff' });
    requestAnimationFrame(() => {
      prompt?.focus();
      prompt?.box?.insertWords(/\S$/.test(prompt.words) ? ' /' : '/');
    });
  },
};

function put(tokens: string[]) {
  useStart.setState({ way: 'riff', error: null });
  if (!prompt?.box) return addTokens(tokens);
  prompt.box.insertTokens(tokens);
  const sheet = prompt.frame.ref.current;
  if (sheet) drawBoxEdge(sheet);
  // Its panel may be out of reach until it is drawn.
  requestAnimationFrame(() => prompt?.focus());
}
