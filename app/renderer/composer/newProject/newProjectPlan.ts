import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { readPillToken, referencesIn, replaceTokens, tokenPattern, typedWords } from '../references/promptReference.ts';
import { splitAbilities } from '../references/wordsAndTools.ts';
import { projectNameFromWords, siteNameFromText } from './projectName.ts';

/** What a project for these words is called, and whether there is anything for an agent to do in it. */
export function newProjectPlan(message: string): { name: string; asksAgent: boolean } {
  const { words } = splitAbilities(message);
  const typed = typedWords(words);
  const references = referencesIn(words);
  const asksAgent = typed !== '' || references.some(({ t }) => t !== 'file' && t !== 'library');
  if (!typed) {
    return { asksAgent, name: nameAfter(references.find((one) => 'name' in one && one.t !== 'skill')) };
  }
  // What follows the first thing that is named is about that thing.
  const runs = replaceTokens(words, ({ t }) => (t === 'skill' ? '' : undefined)).split(tokenPattern);
  // Files that were dropped before the first word stand in front of it, and so does what a banner asks for.
  const isBefore = (run: string) => ['file', 'library', 'slot'].includes(readPillToken(run)?.t ?? '');
  const opening = runs.find((run) => /[\p{L}\p{N}]/u.test(run) && !isBefore(run)) ?? '';
  const site = typed.includes(' ') ? undefined : siteNameFromText(typed);
  const said = projectNameFromWords(typedWords(opening));
  // "Make a video of this" names nothing, but for the file that it is about.
  const name = said === 'Untitled' ? nameAfter(references.find(({ t }) => t === 'file' || t === 'library')) : said;
  return { asksAgent, name: site ?? name };
}

const nameAfter = (thing: PromptReference | undefined) =>
  projectNameFromWords(thing && 'name' in thing ? (thing.name ?? '').replace(/\.\w+$/, '') : '');
