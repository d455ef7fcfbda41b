import { RangeSet, StateField, type EditorState, type Extension, type Range } from '@codemirror/state';
import { Decoration, EditorView, WidgetType, type DecorationSet } from '@codemirror/view';
import { pillKeyOf, readToken, tokenPattern, type PromptReference } from '../references/promptReference.ts';

const everyToken = new RegExp(tokenPattern, 'gu');

/** Tokens stand in the text as pills: the caret steps over them, and one press deletes the whole. */
export const pills: Extension = StateField.define<DecorationSet>({
  create: drawPills,
  update: (drawn, { docChanged, state }) => (docChanged ? drawPills(state) : drawn),
  provide: (field) => [
    EditorView.decorations.from(field),
    EditorView.atomicRanges.of((view) => view.state.field(field, false) ?? RangeSet.empty),
  ],
});

function drawPills({ doc }: EditorState): DecorationSet {
  const numbers = new Map<string, number>();
  const drawn: Range<Decoration>[] = [];
  for (const match of doc.toString().matchAll(everyToken)) {
    const reference = readToken(match[0]);
    if (!reference) continue;
    const key = pillKeyOf(reference);
    if (!numbers.has(key)) numbers.set(key, numbers.size + 1);
    const widget = new Pill(reference, key, numbers.get(key)!);
    drawn.push(Decoration.replace({ widget }).range(match.index, match.index + match[0].length));
  }
  return Decoration.set(drawn);
}

class Pill extends WidgetType {
  readonly reference: PromptReference;
  readonly key: string;
  readonly number: number;

  constructor(reference: PromptReference, key: string, number: number) {
    super();
    this.reference = reference;
    this.key = key;
    this.number = number;
  }

  override eq(other: Pill) {
    return other.key === this.key && other.number === this.number;
  }

  toDOM() {
    const pill = document.createElement('span');
    pill.dataset.pillKey = this.key;
    pill.title = titleOf(this.reference);
    pill.className = pillLook;
    const number = document.createElement('span');
    number.className = 'figures text-[10px] font-title text-ink-3';
    number.textContent = String(this.number);
    const name = document.createElement('span');
    name.className = 'truncate';
    name.textContent = pillName(this.reference);
    pill.append(number, name);
    if (this.reference.t === 'file' && this.reference.copy) pill.classList.add('opacity-60');
    return pill;
  }
}

/** The same in the editor and in a message that was sent. */
export const pillLook =
  'mx-px inline-flex max-w-44 items-baseline gap-1 rounded-[5px] bg-chosen px-[5px] align-baseline text-tool leading-[18px] font-strong';

export function pillName(reference: PromptReference): string {
  switch (reference.t) {
    case 'file':
    case 'project':
      return reference.name;
    case 'film':
      return reference.name ?? 'Film';
    case 'quote':
      return `“${reference.text}”`;
  }
}

export function titleOf(reference: PromptReference): string {
  if (reference.t === 'quote') return `${reference.text} (${reference.file})`;
  if (reference.t === 'file' && reference.copy) return `${reference.name} is being added`;
  return 'path' in reference ? reference.path : pillName(reference);
}
