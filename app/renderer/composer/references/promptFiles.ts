/*
 * Turns the pills of a prompt into the attachments that accompany its words. promptFiles reads the
 * text anew for each group and joins the groups in a fixed order, while referenceAttachments
 * checks a finished list and removes repeats by path. The path is therefore the identity of an
 * attachment, and prefixes such as "moment:" or "reference:" keep kinds that are no plain file
 * apart from real paths.
 */
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { REFERENCE_SLOT } from '../slots/slots.data.ts';
import { pillKeyOf, referencesIn, referencesOf } from './promptReference.ts';
import type { PromptMoment, PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';

/** Moments of the prompt, alone or in a sequence, each once. */
export function momentsIn(text: string): PromptMoment[] {
  const all = referencesIn(text).flatMap((reference): PromptMoment[] => {
    if (reference.t === 'sequence') return reference.blocks.map(({ moment }) => moment);
    return reference.t === 'moment' ? [reference] : [];
  });
  // A repeated id keeps its first position but takes its last value, as a Map overwrites in place.
  return [...new Map(all.map((moment) => [moment.id, moment])).values()];
}

/** What goes to the agent with the words: brands, moments, files and folders, then what fills the slots. */
export function promptFiles(text: string): Attachment[] {
  return [
    ...referencesOf(text, 'brand').map((reference) => ({
      path: pillKeyOf(reference),
      kind: 'brand',
      name: reference.name,
      ...(reference.brand && { brand: { ...reference.brand } }),
    })),
    ...momentsIn(text).flatMap(({ bundle, id, name }) =>
      bundle ? [{ path: `moment:${id}`, kind: 'moment', name, moment: bundle }] : [],
    ),
    ...referencesIn(text).flatMap(filesOf),
    ...referencesOf(text, 'slot').flatMap(({ key, paths = [], v }) =>
      paths.map((path) => ({
        path,
        name: v ?? path,
        kind: kindOf(path),
        ...(key === REFERENCE_SLOT && { role: 'reference' as const }),
      })),
    ),
  ];
}

function filesOf(reference: PromptReference): Attachment[] {
  if (reference.t === 'file') return [{ path: reference.path, kind: reference.kind, name: reference.name }];
  if (reference.t === 'project' || reference.t === 'repo' || reference.t === 'folder') {
    const { t: kind, path, name } = reference;
    const origin = reference.t === 'repo' && reference.origin;
    return [{ path: `reference:${path}`, kind, name, readOnly: true, ...(origin && { origin }) }];
  }
  // Both kinds share one path, so a catalog item and a template of the same name end as one
  // attachment in referenceAttachments.
  if (reference.t === 'catalog' || reference.t === 'template')
    return [{ path: `catalog:${reference.name}`, kind: 'catalog', name: reference.title }];
  if (reference.t === 'inspiration')
    return [{ path: pillKeyOf(reference), kind: 'inspiration', name: reference.name, readOnly: true }];
  if (reference.t !== 'film') return [];
  const { t: _kind, ...film } = reference;
  // Its copy gets a folder in the project, for each stretch its own.
  const path = `.vantora/refs/films/${pillKeyOf(reference).replaceAll(/[^\w.-]+/g, '-')}`;
  // A film "f" from second 3 without an end has the key "film:f@3-" and the folder "film-f-3-".
  // Without a video the entry still goes out, and referenceAttachments refuses it.
  return [{ path, kind: 'film', name: film.name ?? film.id, ...(film.video && { film }) }];
}

const missing = {
  brand: 'This brand reference is missing its item. Add it again.',
  film: 'This video reference is missing its video. Add it again.',
  moment: 'This moment is missing its remix files. Add it again.',
};

/** Each once. Refuses a reference that has lost what it stands for. */
export function referenceAttachments(files: readonly Attachment[]): Attachment[] {
  for (const file of files) {
    const kind = file.kind as keyof typeof missing;
    // The kind is also the name of the field that must be filled; kinds without an entry in the
    // table pass unchecked.
    if (Object.hasOwn(missing, kind) && !file[kind]) throw new Refusal(missing[kind]);
  }
  // The later entry wins: a file that also fills a slot keeps the slot's entry, and with it the
  // role, since promptFiles lists slots last.
  return [...new Map(files.map((file) => [file.path, file])).values()];
}
