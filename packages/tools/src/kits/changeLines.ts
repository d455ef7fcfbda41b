/*
 * Puts a change to a brand kit into sentences for the person who has to allow it, and changes
 * nothing itself. changeLines chooses by the type of the change. Replacing or removing an item
 * looks it up in the kit view to show it by name or label, and mostly falls back to its itemId;
 * the other cases need the change alone. Only the removal of a text style that the kit does not
 * have is refused with an error.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { KitChange } from './kitOp.ts';
import type { KitView } from '@vantora/brands/kitView.ts';

/**
 * Narrows KitChange to the member with this type, so that voiceLines can take the fields of
 * set_voice apart.
 */
type Of<Type extends KitChange['type']> = Extract<KitChange, { type: Type }>;

const quoted = (text: string) => `"${text}"`;
const labelled = (label: string | undefined) => (label ? `, labelled ${quoted(label)}` : '');
/**
 * Null and an empty text both read as clearing.
 */
const set = (what: string, text: string | null) => (text ? `Set the ${what} to ${quoted(text)}` : `Clear the ${what}`);

/** A change as the person reads it before they allow it. */
export function changeLines(op: KitChange, kit: KitView | undefined): string[] {
  const nameOf = (itemId: string) => kit?.contextFiles.find((one) => one.itemId === itemId)?.name ?? itemId;
  switch (op.type) {
    case 'add_color':
      return [`Add color ${op.name} ${op.hex}${op.role ? ` as ${op.role}` : ''}`];
    case 'set_color_role':
      return [`Set ${op.name}'s role to ${op.role || 'none'}`];
    case 'add_logo':
      return [`Add logo ${op.file} as a ${op.kind}${labelled(op.label)}`];
    case 'add_product_image':
      return [`Add product image ${op.file}${labelled(op.label)}`];
    case 'add_font':
      return [`Add font ${op.family} ${op.weight} from ${op.file ?? 'Google Fonts'}`];
    case 'set_description':
      return [set('description', op.description)];
    case 'set_voice':
      return voiceLines(op);
    case 'add_context_file':
      return [`Add context file ${op.file}`];
    case 'replace_context_file':
      return [`Replace context file ${nameOf(op.itemId)} with ${op.file}`];
    case 'remove_context_file':
      return [`Remove context file ${nameOf(op.itemId)}`];
    case 'set_rules':
      // Empty rules are not shown, and a list of nothing else reads as clearing. An empty rule
      // followed by No slang gives the heading and one quoted line.
      return op.rules.some(Boolean)
        ? ['Set the rules to:', ...op.rules.filter(Boolean).map(quoted)]
        : ['Clear the rules'];
    case 'rename':
      return [`Rename to ${op.name}`];
    case 'remove_item':
      return [removeItemLine(op.itemId, kit)];
  }
}

function voiceLines({ never_say: never, positioning, say, tagline, tone }: Of<'set_voice'>): string[] {
  const list = (what: string, words: string[]) =>
    words.length ? `Set the ${what}: ${words.join(', ')}` : `Clear the ${what}`;
  // A field that is undefined stays as it is and gets no line, while an empty one is shown as
  // cleared. An empty tone with bold as the only word to say gives two lines: Clear the tone, and
  // Set the words to say: bold.
  const lines = [
    ...(tone === undefined ? [] : [set('tone', tone)]),
    ...(say ? [list('words to say', say)] : []),
    ...(never ? [list('words to avoid', never)] : []),
    ...(tagline === undefined ? [] : [set('tagline', tagline)]),
    ...(positioning === undefined ? [] : [set('positioning', positioning)]),
  ];
  return lines.length ? lines : ['Keep the voice as it is'];
}

function removeItemLine(itemId: string, kit: KitView | undefined): string {
  const { logos = [], productImages = [], type = [] } = kit ?? {};
  // The name is part of the itemId, so this needs no kit: colors/Ink gives Remove color Ink.
  if (itemId.startsWith('colors/')) return `Remove color ${itemId.slice('colors/'.length)}`;
  if (itemId.startsWith('type/')) return textStyleLine(itemId, type);
  return (
    pictureLine('logo', itemId, logos) ?? pictureLine('product image', itemId, productImages) ?? `Remove ${itemId}`
  );
}

function pictureLine(
  what: string,
  itemId: string,
  all: readonly { itemId: string; label: string | null; kind?: string | null }[],
): string | undefined {
  const at = all.findIndex((one) => one.itemId === itemId);
  // An unknown itemId gives index -1 and so no entry; undefined lets removeItemLine try the next
  // list.
  const one = all[at];
  if (!one) return undefined;
  if (one.label) return `Remove ${what} ${quoted(one.label)}`;
  // Without a label the place has to tell which one is meant: the third of five logos, of kind
  // icon, gives Remove logo 3 of 5, a icon, which has no label.
  return `Remove ${what} ${at + 1} of ${all.length},${one.kind ? ` a ${one.kind},` : ''} which has no label`;
}

function textStyleLine(itemId: string, styles: KitView['type']): string {
  const style = styles.find((one) => one.itemId === itemId);
  if (style) return `Remove the ${style.role} type`;
  // What follows type/ is tried as a font family, whatever its case. If type/heading and type/body
  // are both set in Inter, then type/inter is refused with the advice to use type/heading or
  // type/body; if no style has that family, all the kit's styles are listed.
  const family = itemId.slice('type/'.length).toLowerCase();
  const inFamily = styles.filter((one) => one.font_family?.toLowerCase() === family).map((one) => one.itemId);
  const wanted = inFamily.length
    ? `Use ${inFamily.join(' or ')}.`
    : `The kit's are ${styles.map((one) => one.itemId).join(', ') || 'none'}.`;
  throw new Refusal(
    `The kit has no text style with itemId ${itemId}; a font is removed by its text style's role. ${wanted}`,
  );
}
