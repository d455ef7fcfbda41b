/*
 * Searches moments, templates and saved ideas for the "@" menu and returns them as rows. With no
 * words and a saved view open it lists that folder; otherwise it filters by kind and words, ranks
 * the templates and mixes them among the moments. Saved hits come first, and their keys remove the
 * same idea from the rest.
 */
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import type { PromptMoment, PromptTemplate } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { cutOf } from '../../inspirations/footageCuts.data.ts';
import { inFolder, referenceOf } from '../../inspirations/savedStore.ts';
import type { MentionRow } from './mentionRows.ts';

/** A kind of idea, or what the person has saved: a folder, null for all of it, "" for what is in none. */
export type IdeaView = { kind: IdeaKind; cut?: string } | { saved: string | null };

export const ideaKinds = { all: 'All', motion: 'Motion graphics', 'a-roll': 'Footage', templates: 'Templates' };
export type IdeaKind = keyof typeof ideaKinds;

interface Ideas {
  moments: readonly PromptMoment[];
  templates: readonly PromptTemplate[];
  saved: readonly Inspiration[];
}

export const momentRow = (moment: PromptMoment): MentionRow => ({
  ...{ kind: 'moment', name: moment.name, trailing: moment.by ?? '' },
  reference: { t: 'moment', ...moment },
});
export const templateRow = (template: PromptTemplate): MentionRow => ({
  ...{ kind: 'template', name: template.title, trailing: 'Vantora' },
  reference: { t: 'template', ...template },
});
function savedRow(saved: Inspiration): MentionRow {
  const reference = referenceOf(saved);
  // A saved moment or template keeps its own kind, so its key can equal that of the original;
  // anything else counts as an inspiration.
  const kind = reference.t === 'moment' || reference.t === 'template' ? reference.t : 'inspiration';
  return { kind, name: saved.title || 'Untitled', trailing: 'Saved', reference };
}

/** After so many moments comes a template. */
const every = 4;

function mix(moments: readonly MentionRow[], templates: readonly MentionRow[]): MentionRow[] {
  // Copied because splice empties the list as it goes.
  const left = [...templates];
  // With 5 moments and 3 templates the order is four moments, a template, the fifth moment, then
  // the two templates left over.
  const mixed = moments.flatMap((row, place) => (place % every === every - 1 ? [row, ...left.splice(0, 1)] : [row]));
  return [...mixed, ...left];
}

const keyOf = (row: MentionRow) => {
  if (!('reference' in row)) return row.name;
  const { reference } = row;
  // The type in front keeps a moment and a template with the same id or name apart.
  return `${reference.t} ${'id' in reference ? reference.id : 'name' in reference ? reference.name : ''}`;
};

/** How well a template fits what is typed; 0: not at all. */
function fitOf({ name, title }: PromptTemplate, typed: string, words: readonly string[]): number {
  const text = `${title} ${name}`.toLowerCase();
  if (!words.every((word) => text.includes(word))) return 0;
  // The title leads the text, so for "map" the title "Map" gets 3 and "A map of the harbour" 2.
  // "harbour map" gets 1 there, as both words occur but not as one phrase. With nothing typed each
  // gets 3 and the sort keeps their order.
  return text.startsWith(typed) ? 3 : text.includes(typed) ? 2 : 1;
}

/** The ideas that "@" lists for some words. Whoever types looks for anything, also while a folder is open. */
export function searchIdeas({ moments, saved, templates }: Ideas, query: string, view: IdeaView): MentionRow[] {
  const typed = query.trim().toLowerCase();
  // Splitting an empty string gives one empty word, which the filter drops so that the length is
  // 0.
  const words = typed.split(/\s+/).filter(Boolean);
  if ('saved' in view && words.length === 0) return inFolder(saved, view.saved).map(savedRow);
  const says = (name: string) => words.every((word) => name.toLowerCase().includes(word));
  // Words typed in a saved view search all kinds, not just the open folder.
  const { cut, kind } = 'saved' in view ? { kind: 'all' as const, cut: undefined } : view;
  // Only the role "a-roll" counts as footage; a moment with another role or none belongs to the
  // other kinds.
  const isWanted = ({ role }: PromptMoment) => kind === 'all' || (role === 'a-roll') === (kind === 'a-roll');
  const found = moments.filter((moment) => isWanted(moment) && says(moment.name) && (!cut || cutOf(moment) === cut));
  const fitting = templates
    .map((template) => ({ template, fit: fitOf(template, typed, words) }))
    .filter(({ fit }) => fit > 0)
    .toSorted((a, b) => b.fit - a.fit)
    .map(({ template }) => templateRow(template));
  // Saved ideas join only for typed words under "all"; without words this stays empty, and nothing
  // is removed below.
  const own = kind === 'all' && words.length > 0 ? saved.filter(({ title }) => says(title)).map(savedRow) : [];
  const known = new Set(own.map(keyOf));
  const others = mix(
    kind === 'templates' ? [] : found.map(momentRow),
    kind === 'all' || kind === 'templates' ? fitting : [],
  );
  return [...own, ...others.filter((row) => !known.has(keyOf(row)))];
}
