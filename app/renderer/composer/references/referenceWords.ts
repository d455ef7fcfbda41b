/*
 * Renders one reference as a plain phrase, choosing by its `t`. File-like things become "@" and
 * their name; many others are named in curly quotes, with an id in brackets where the phrase
 * carries one. Moments are worded by `momentWords`, whether they stand alone or inside a sequence,
 * so both read alike. Abilities and slots take their words from modules of their own.
 */
import { slotWords } from '../slots/slotWords.ts';
import { abilityById } from '../tools/abilities.data.ts';
import type { PromptMoment, PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';

/**
 * Keyed by a moment's role. A role that is not listed here, or an absent one, makes `momentWords`
 * fall back to “the moment”.
 */
const rolePhrases: Record<string, string> = {
  opening: 'an opening like',
  transition: 'a transition like',
  title: 'a title like',
  ending: 'an ending like',
};

const momentWords = ({ name, role = '' }: PromptMoment) => `${rolePhrases[role] ?? 'the moment'} “${name}”`;

/** The words that stand for it where nothing can be drawn: for the agent, and on the clipboard. */
const brandThings = { colors: 'colour', typography: 'text style', marks: 'logo' };

export function referenceWords(reference: PromptReference): string {
  switch (reference.t) {
    case 'file':
    case 'library':
    case 'project':
    case 'repo':
    case 'folder':
      return `@${reference.name}`;
    case 'catalog':
      return `the catalog ${reference.type} “${reference.title}” (${reference.name})`;
    case 'brand':
      return reference.brand?.section
        ? `the brand’s ${brandThings[reference.brand.section]} “${reference.name}”`
        : `the brand “${reference.name}”`;
    // Zero is a real second, so both ends are compared with undefined: 0 and 4 give “name” from 0s
    // to 4s. One end alone is enough, and a film without a name goes by its id.
    case 'film': {
      const { from, id, name = id, to } = reference;
      const range = [from !== undefined && `from ${from}s`, to !== undefined && `to ${to}s`].filter(Boolean).join(' ');
      return range ? `“${name}” ${range}` : `“${name}”`;
    }
    case 'quote':
      return `“${reference.text}” (${reference.file})`;
    case 'voice':
      return `the voice “${reference.name}” (voice id ${reference.id})`;
    case 'avatar':
      return `the avatar “${reference.name}” (avatar id ${reference.id}${reference.look ? `, look ${reference.look.id}` : ''})`;
    case 'video':
      return reference.name;
    case 'moment':
      return momentWords(reference);
    case 'sequence':
      return reference.blocks.map(({ moment }) => momentWords(moment)).join(', then ');
    case 'style':
      return `the ${reference.look ? 'look' : 'style'} “${reference.name}” (style id ${reference.id})`;
    case 'template':
      return reference.title;
    case 'inspiration':
      return `the inspiration “${reference.name}”${reference.url ? ` (${reference.url})` : ''}`;
    case 'viral-template':
      return `${reference.id}-reference.mp4`;
    case 'ability':
      // An id that is not found, or an ability without words, comes out as an empty string, so the
      // result is a string in any case.
      return abilityById(reference.id)?.words?.(reference.seconds) ?? '';
    case 'skill':
      return `[use the skill “${reference.name}”]`;
    case 'slot':
      return slotWords(reference);
  }
}
