/*
 * Keeps a list of pasted addresses beside the document and draws each as a short chip, while the
 * text keeps the full address. A paste goes through pastedLinks and linkOf into the linkChips
 * field; later edits move its entries or drop them, and markLink effects mark them saved or take
 * them out. Decorations and atomic ranges come from that one list, so the caret steps over just
 * what is drawn short.
 */
import { StateEffect, StateField, type EditorState, type Transaction } from '@codemirror/state';
import { Decoration, EditorView, WidgetType } from '@codemirror/view';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { createElement } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { part, pillLook } from './pills.ts';

/** The address of a video on a site that the app knows. */
export interface PromptLink {
  url: string;
  site: 'youtube' | 'instagram' | 'linkedin' | 'link';
  label: string;
}

/**
 * The first match wins. The closing dot in a pattern asks for something after the path's start, so
 * "youtu.be/" alone is no video.
 */
const sites: [RegExp, PromptLink['site'], string][] = [
  [/^(?:youtube\.com\/(?:watch\?|shorts\/)|youtu\.be\/)./, 'youtube', 'YouTube video'],
  [/^instagram\.com\/(?:reels?|p)\/./, 'instagram', 'Instagram post'],
  [/^linkedin\.com\/(?:posts|feed)\/./, 'linkedin', 'LinkedIn post'],
  [/^tiktok\.com\/./, 'link', 'TikTok video'],
  [/^(?:x|twitter)\.com\/[^/]+\/status\/\d/, 'link', 'Post on X'],
  [/^vimeo\.com\/\d/, 'link', 'Vimeo video'],
];

export const bareAddress = (url: string): string => url.replace(/^https?:\/\/(?:www\.)?/i, '');

export function linkOf(text: string): PromptLink | undefined {
  if (/\s/.test(text) || !/^https?:\/\//i.test(text)) return undefined;
  const known = sites.find(([pattern]) => pattern.test(bareAddress(text).replace(/^m\./, '')));
  return known && { url: text, site: known[1], label: known[2] };
}

interface Chip {
  link: PromptLink;
  from: number;
  saved: boolean;
}

/** "plain": the address is shown as the words that it is. */
export const markLink = StateEffect.define<{ url: string; as: 'saved' | 'plain' }>();

/** Known addresses that the person has pasted. */
export function pastedLinks(transaction: Transaction): Chip[] {
  const chips: Chip[] = [];
  if (!transaction.isUserEvent('input.paste')) return chips;
  transaction.changes.iterChanges((_from, _to, from, _end, inserted) => {
    const text = inserted.toString();
    const link = linkOf(text.trim());
    // The link was read from trimmed text, so blanks before it are added back: two spaces and an
    // address pasted at 10 give a chip at 12.
    if (link) chips.push({ link, from: from + text.indexOf(link.url), saved: false });
  });
  return chips;
}

/** A pasted address stays among the words as it is, and is drawn short. */
export const linkChips = StateField.define<readonly Chip[]>({
  create: () => [],
  update(before, transaction) {
    const { changes, docChanged, effects, newDoc } = transaction;
    let chips = before;
    if (docChanged && before.length > 0) {
      // The 1 moves a chip along when something is typed right before it: a space at 5 takes it
      // from 5 to 6. A chip whose text no longer reads as its address is dropped.
      chips = before
        .map((chip) => ({ ...chip, from: changes.mapPos(chip.from, 1) }))
        .filter(({ from, link: { url } }) => newDoc.sliceString(from, from + url.length) === url);
    }
    for (const { value } of effects.filter((effect) => effect.is(markLink))) {
      const { as, url } = value as { url: string; as: string };
      // An address pasted twice has two chips, and both are changed. The empty array takes a chip
      // out.
      chips = chips.flatMap((chip) => (chip.link.url !== url ? chip : as === 'saved' ? { ...chip, saved: true } : []));
    }
    // Added after the mapping, because these positions already count in the new document and would
    // be shifted twice.
    const pasted = pastedLinks(transaction);
    return pasted.length > 0 ? [...chips, ...pasted] : chips;
  },
  provide: (field) => [
    EditorView.decorations.from(field, drawChips),
    EditorView.atomicRanges.of(({ state }) => drawChips(state.field(field))),
  ],
});

export const linkAt = (state: EditorState, url: string): PromptLink | undefined =>
  state.field(linkChips).find(({ link }) => link.url === url)?.link;

function drawChips(chips: readonly Chip[]) {
  if (chips.length === 0) return Decoration.none;
  // The chips are in the order of pasting, but a range set needs the order of the text; the
  // closing true has them sorted.
  return Decoration.set(
    chips.map((chip) =>
      Decoration.replace({ widget: new LinkChip(chip) }).range(chip.from, chip.from + chip.link.url.length),
    ),
    true,
  );
}

/**
 * Kept by DOM node, because an equal widget can take over a node that another one drew, and
 * destroy is handed only the node.
 */
const iconRoots = new WeakMap<HTMLElement, Root>();

class LinkChip extends WidgetType {
  readonly chip: Chip;

  constructor(chip: Chip) {
    super();
    this.chip = chip;
  }

  override eq({ chip }: LinkChip) {
    return chip.link.url === this.chip.link.url && chip.saved === this.chip.saved;
  }

  toDOM() {
    const { link, saved } = this.chip;
    const chip = part('span', `${pillLook} cursor-pointer`);
    const ariaLabel = `${link.label}${saved ? ', saved' : ''}: ${link.url}`;
    Object.assign(chip, { role: 'button', tabIndex: 0, ariaHasPopup: 'dialog', ariaLabel, title: link.url });
    chip.dataset.linkChip = link.url;
    // Without a React root, destroy finds nothing to unmount for a YouTube chip.
    if (link.site !== 'youtube') {
      const root = createRoot(chip.appendChild(part('span', 'size-3 flex-none self-center')));
      root.render(createElement(Icon, { name: link.site, size: 12 }));
      iconRoots.set(chip, root);
    }
    chip.append(part('span', 'truncate', link.label));
    if (saved) chip.append(part('span', 'font-normal text-ink-2', 'saved'));
    return chip;
  }

  override destroy(chip: HTMLElement) {
    // The editor may be changed while React draws.
    queueMicrotask(() => iconRoots.get(chip)?.unmount());
  }
}
