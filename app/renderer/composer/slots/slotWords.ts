/*
 * Reads a slot's role from its key and puts the slot into words. A key names a kind of asset, a
 * gap behind the "viral-" prefix, or something fixed such as the site, and a lookup answers
 * undefined where its reading does not fit. takesFiles and holdsFile build on this to tell whether
 * a slot wants a file and has one.
 */
import { looksLikeSite, siteHost } from '../references/brandSite.ts';
import type { Slot } from '@vantora/studio-contracts/chat/promptReferences.ts';
import {
  assets,
  fileNouns,
  gaps,
  REFERENCE_SLOT,
  SITE_SLOT,
  type AssetKind,
  type Gap,
  type GapChoice,
} from './slots.data.ts';

export const GAP_PREFIX = 'viral-';

/** The key of an asset slot is its kind, and from the second on a number behind it. */
export function assetKindOf({ key }: Slot): AssetKind | undefined {
  // Cuts a number at the end alone: "product-2" gives "product", while "viral-subject" stays whole
  // and is no asset.
  const kind = key.replace(/-\d+$/, '');
  return Object.hasOwn(assets, kind) ? (kind as AssetKind) : undefined;
}

export const gapOf = ({ key }: Slot): Gap | undefined =>
  key.startsWith(GAP_PREFIX) ? gaps[key.slice(GAP_PREFIX.length)] : undefined;

export const choiceOf = (slot: Slot): GapChoice | undefined =>
  gapOf(slot)?.choices.find(({ id }) => id === slot.choice);

/**
 * For a gap the chosen option decides, not the slot's own kind; without a choice it takes none.
 */
export const takesFiles = (slot: Slot): boolean =>
  gapOf(slot) ? choiceOf(slot)?.input?.kind === 'image' : Object.hasOwn(fileNouns, slot.kind);

export const holdsFile = ({ copy, paths = [] }: Slot): boolean => copy !== undefined || paths.length > 0;

/** A new one, with a key that no slot of the prompt has. */
export function assetSlot(kind: AssetKind, taken: readonly Slot[]): Slot {
  let key: string = kind;
  // The first has no number, so with "voice" and "voice-2" taken the loop stops at "voice-3".
  for (let count = 2; taken.some((slot) => slot.key === key); count += 1) key = `${kind}-${count}`;
  return { t: 'slot', key, label: assets[kind].name, kind: assets[kind].takes };
}

/** The video that a remix follows. */
export const referenceSlot: Slot = { t: 'slot', key: REFERENCE_SLOT, label: 'Reference video', kind: 'video' };

function slotSentence(slot: Slot): string | undefined {
  const kind = assetKindOf(slot);
  const { label, v = '' } = slot;
  if (!kind) return undefined;
  if (kind === 'other') return `[${label}: ${v}]`;
  const sentences = {
    brand: `take the colors, type and logo from the ${holdsFile(slot) ? 'design spec' : 'website'} ${v}`,
    person: `use the person, character or avatar in ${v}`,
    product: `show the product, object or scene in ${v}`,
    voice: `speak in the voice from ${v}`,
    music: `use ${v} as the music`,
  };
  return `[${kind}: ${sentences[kind]}]`;
}

export function slotWords(slot: Slot): string {
  const { key, label, v } = slot;
  const choice = choiceOf(slot);
  // A choice with an input is followed by the value: "set in" and "a quiet library" give "set in a
  // quiet library".
  const chosen = choice && [choice.sent, choice.input && v].filter(Boolean).join(' ');
  const site = key === SITE_SLOT && v && looksLikeSite(v) ? siteHost(v) : undefined;
  return slotSentence(slot) ?? chosen ?? site ?? (v || `[${label}]`);
}
