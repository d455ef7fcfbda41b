import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { neighbour } from '../../composer/neighbours.ts';
import type { Prompt } from '../../composer/prompt/usePrompt.tsx';
import { writePillToken } from '../../composer/references/promptReference.ts';
import { track } from '../../frame/reports.ts';
import type { HomePrompt } from '../../frame/screens/appParts.ts';
import { drawBoxEdge } from '../motion/drawBoxEdge.ts';
import { bannerDraft } from './bannerDraft.ts';
import { addTokens, useStart } from './startStore.ts';

/** As it was last drawn; none while another way to begin, or another screen, is shown. */
let prompt: Prompt | undefined;
export function followStartPrompt(now: Prompt): () => void {
  prompt = now;
  return () => (prompt = undefined);
}

/** The words of every banner that was taken up: the next one replaces them. */
const bannerWords = new Set<string>();

/** Puts things into the prompt on Home, from wherever they are picked. */
export const startBarActions: HomePrompt = {
  remixMoment(moment) {
    neighbour('ideas')?.momentPicked(moment, 'home');
    put({ t: 'moment', ...moment });
  },
  pickStyle: (style) => put({ t: 'style', ...style }),
  pickTemplate(template) {
    track(`template_added:${template.section ?? ''}`);
    put({ t: 'template', ...template });
  },
  prefillBanner(prefill) {
    // Its own words may be there from before a reload.
    if (prefill.text) bannerWords.add(prefill.text);
    const { draft, photo } = bannerDraft(useStart.getState().words, prefill, bannerWords);
    useStart.setState({ way: 'idea', words: draft, error: null });
    if (photo) void prompt?.pickForSlot(photo, () => prompt?.focus());
    else requestAnimationFrame(() => prompt?.focus());
  },
};

function put(reference: PromptReference) {
  useStart.setState({ way: 'idea', error: null });
  const token = writePillToken(reference);
  if (!prompt?.box) return addTokens([token]);
  prompt.box.insertTokens([token]);
  const sheet = prompt.frame.ref.current;
  if (sheet) drawBoxEdge(sheet);
  // Its panel may be out of reach until it is drawn.
  requestAnimationFrame(() => prompt?.focus());
}
