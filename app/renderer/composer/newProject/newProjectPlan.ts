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
    const first = references.find((reference) => 'name' in reference && reference.t !== 'skill');
    return {
      asksAgent,
      name: projectNameFromWords(first && 'name' in first ? (first.name ?? '').replace(/\.\w+$/, '') : ''),
    };
  }
  // What follows the first thing that is named is about that thing.
  const runs = replaceTokens(words, ({ t }) => (t === 'skill' ? '' : undefined)).split(tokenPattern);
  // Files that were dropped before the first word stand in front of it, and so does what a banner asks for.
  const isBefore = (run: string) => ['file', 'slot'].includes(readPillToken(run)?.t ?? '');
  const opening = runs.find((run) => /[\p{L}\p{N}]/u.test(run) && !isBefore(run)) ?? '';
  const site = typed.includes(' ') ? undefined : siteNameFromText(typed);
  return { asksAgent, name: site ?? projectNameFromWords(typedWords(opening)) };
}
