import { defaultKeymap, history, historyKeymap, insertNewline, isolateHistory, redo, undo } from '@codemirror/commands';
import { Compartment, EditorState, Prec, Transaction } from '@codemirror/state';
import { EditorView, keymap, placeholder as placeholderText, type ViewUpdate } from '@codemirror/view';
import { useEffect, useImperativeHandle, useLayoutEffect, useRef, type Ref, type SyntheticEvent } from 'react';
import { everyToken } from '../references/promptReference.ts';
import { isSameStack, joinAbilities, splitAbilities } from '../references/wordsAndTools.ts';
import { insertTokens } from './insertTokens.ts';
import { linkAt, linkChips, markLink, pastedLinks, type PromptLink } from './linkChips.ts';
import { pills, pillSettings } from './pills.ts';
import { promptClipboard } from './promptClipboard.ts';
import { promptDrops } from './promptDrops.ts';
import type { PromptPlace } from './promptPlace.ts';
import { setTools, toolField, toolHistory } from './toolField.ts';
import { useTypedText } from './useTypedText.ts';

export interface TextRange {
  from: number;
  to: number;
}

/** The words without the tools, and where the person is in them. */
export interface Caret extends TextRange {
  text: string;
  focused: boolean;
}

export interface PromptHandle {
  insertTokens(tokens: readonly string[], range?: TextRange): void;
  /** At the caret, as they are. */
  insertWords(words: string): void;
  replaceRange(range: TextRange, insert: string): void;
  /** Other words, as a step that the person can take back. */
  rewrite(change: (words: string) => string): void;
  /** One step of the person's undo, together with the removal of what they typed to ask for it. */
  setStack(tokens: readonly string[], typed?: TextRange): void;
  stepHistory(direction: 'undo' | 'redo'): void;
  markLink(url: string, as: 'saved' | 'plain'): void;
  /** The element of a pill or a link, which is drawn anew whenever it changes. */
  find(mark: 'pill-key' | 'link-chip', value: string): HTMLElement | null;
  /** Tells screen readers of the list that the arrows go through while the person types, and of its chosen row. */
  showList(ids?: { list: string; row: string }): void;
  /** The line that the person writes in, in the window. */
  lineBox(): DOMRect;
  focus(): void;
  /** Puts the caret where a press at this place of the window would put it. */
  focusAt(place: { x: number; y: number }): void;
}

export interface PromptBoxProps {
  /** Words with the tokens of what they name, and of the message's tools. */
  value: string;
  onChange: (value: string) => void;
  place: PromptPlace;
  /** Has every key first; answers whether it took it. */
  onKeyDown: (event: KeyboardEvent) => boolean;
  onCaret: (caret: Caret) => void;
  onPill: (key: string) => void;
  /** `pasted`: the person has not asked for its menu. */
  onLink: (link: PromptLink, pasted: boolean) => void;
  hotKey: string | undefined;
  label: string;
  placeholder: string;
  /** It comes letter by letter, once. */
  typesPlaceholder?: boolean | undefined;
  locked?: boolean | undefined;
  autoFocus?: boolean | undefined;
  ref: Ref<PromptHandle>;
}

const [settings, steps, list] = [new Compartment(), new Compartment(), new Compartment()];

const look = EditorView.theme({
  '&': { height: '100%', backgroundColor: 'transparent', color: 'inherit' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'inherit', lineHeight: 'inherit', overflow: 'auto' },
  // Without a least width of its own, a pill with a long name would widen it beyond the box.
  '.cm-content': { minWidth: '0', padding: '0', caretColor: 'var(--accent-ink)', minHeight: '100%' },
  '.cm-line': { padding: '0' },
  // Out of the line: the caret would be as tall as all of it.
  '.cm-placeholder': { position: 'absolute', color: 'var(--ink-3)', whiteSpace: 'normal', pointerEvents: 'none' },
});

/** The text box of every composer: words, with pills for what they name. */
export function PromptBox({ ref, ...props }: PromptBoxProps) {
  const element = useRef<HTMLDivElement>(null);
  const view = useRef<EditorView>(null);
  /** The handlers of the newest render. */
  const now = useRef(props);
  /** The text that the editor has told last, or was given. */
  const known = useRef(props.value);
  const { hotKey, label, locked = false, place, typesPlaceholder = false, value } = props;
  const placeholder = useTypedText(props.placeholder, typesPlaceholder);

  useLayoutEffect(() => {
    now.current = props;
  });

  useLayoutEffect(() => {
    function tell(update: ViewUpdate) {
      const { docChanged, focusChanged, geometryChanged, selectionSet, startState, state, transactions } = update;
      const text = state.doc.toString();
      if (docChanged || state.field(toolField) !== startState.field(toolField)) {
        const next = joinAbilities(text, state.field(toolField));
        const isOwn = transactions.some((one) => one.annotation(Transaction.addToHistory) !== false);
        if (isOwn && next !== known.current) now.current.onChange((known.current = next));
      }
      const { from, to } = state.selection.main;
      if (docChanged || selectionSet || focusChanged)
        now.current.onCaret({ text, from, to, focused: update.view.hasFocus });
      for (const { link } of transactions.flatMap(pastedLinks)) now.current.onLink(link, true);
      const isOther = geometryChanged || transactions.some(({ reconfigured }) => reconfigured);
      if (text === '' && isOther) fitPlaceholder(update.view);
    }

    const { tokens, words } = splitAbilities(now.current.value);
    const editor = new EditorView({
      parent: element.current!,
      state: EditorState.create({
        doc: words,
        selection: { anchor: words.length },
        extensions: [
          steps.of(history()),
          toolField.init(() => tokens),
          toolHistory,
          Prec.highest(
            EditorView.domEventHandlers({ keydown: (event) => !event.isComposing && now.current.onKeyDown(event) }),
          ),
          keymap.of([
            { key: 'Shift-Enter', run: insertNewline },
            ...historyKeymap,
            // These two indent code; here they are Back and Forward.
            ...defaultKeymap.filter(({ key }) => key !== 'Mod-[' && key !== 'Mod-]'),
          ]),
          pills,
          linkChips,
          promptClipboard,
          promptDrops(() => now.current.place),
          EditorView.lineWrapping,
          EditorView.updateListener.of(tell),
          look,
          settings.of([]),
          list.of([]),
        ],
      }),
    });
    view.current = editor;
    if (now.current.autoFocus) editor.focus();
    return () => editor.destroy();
  }, []);

  // Pictures have their addresses only after a moment.
  const filesAt = place.fileAddress('');
  useEffect(() => {
    const attributes = {
      'aria-label': label,
      class: 'chat-input',
      spellcheck: 'true',
      autocapitalize: 'sentences',
    };
    view.current!.dispatch({
      effects: settings.reconfigure([
        placeholderText(placeholder),
        EditorView.contentAttributes.of(attributes),
        EditorState.readOnly.of(locked),
        pillSettings.of({ place: now.current.place, hotKey }),
      ]),
    });
  }, [filesAt, hotKey, label, locked, placeholder]);

  useLayoutEffect(() => {
    if (value === known.current) return;
    known.current = value;
    const editor = view.current!;
    const { tokens, words } = splitAbilities(value);
    const { doc, selection } = editor.state;
    const before = doc.toString();
    // A file that has arrived changes its token alone: the person can still take their words back.
    const isOther = before.replace(everyToken, '') !== words.replace(everyToken, '');
    editor.dispatch({
      changes: differenceOf(before, words),
      effects: [
        ...(isSameStack(tokens, editor.state.field(toolField)) ? [] : [setTools.of(tokens)]),
        ...(isOther ? [steps.reconfigure([])] : []),
      ],
      // Whoever writes at the end goes on there, also behind words that have just come back.
      ...(selection.main.head === doc.length && { selection: { anchor: words.length } }),
      annotations: Transaction.addToHistory.of(false),
    });
    if (isOther) editor.dispatch({ effects: steps.reconfigure(history()) });
  }, [value]);

  useImperativeHandle(ref, () => handleOf(() => view.current!), []);

  function press(event: SyntheticEvent) {
    const pressed = (event.target as HTMLElement).closest<HTMLElement>('[role=button]');
    if (!pressed || locked) return;
    event.preventDefault();
    event.stopPropagation();
    const { linkChip = '', pillKey } = pressed.dataset;
    const link = linkAt(view.current!.state, linkChip);
    if (link) props.onLink(link, false);
    else if (pillKey) props.onPill(pillKey);
  }

  return (
    <div
      ref={element}
      data-prompt-box
      className="h-full min-h-0 select-text"
      // A field that lost the focus now would change the words under the pointer before the press is over.
      onMouseDown={(event) => (event.target as HTMLElement).closest('[role=button]') && event.preventDefault()}
      onClick={press}
      onKeyDown={(event) => (event.key === 'Enter' || event.key === ' ') && press(event)}
    />
  );
}

function handleOf(view: () => EditorView): PromptHandle {
  const whenOpen =
    <Args extends unknown[]>(act: (editor: EditorView, ...args: Args) => unknown) =>
    (...args: Args) => {
      if (!view().state.readOnly) act(view(), ...args);
    };
  return {
    insertTokens: whenOpen(insertTokens),
    insertWords: whenOpen((editor, words: string) => editor.dispatch(editor.state.replaceSelection(words))),
    replaceRange: whenOpen((editor, { from, to }: TextRange, insert: string) =>
      editor.dispatch({ changes: { from, to, insert }, selection: { anchor: from + insert.length } }),
    ),
    rewrite: whenOpen((editor, change: (words: string) => string) => {
      const words = editor.state.doc.toString();
      editor.dispatch({ changes: differenceOf(words, change(words)), annotations: isolateHistory.of('full') });
    }),
    setStack: whenOpen((editor, tokens: readonly string[], typed?: TextRange) =>
      editor.dispatch({
        changes: typed && { from: typed.from, to: typed.to },
        effects: setTools.of(tokens),
        annotations: isolateHistory.of('full'),
      }),
    ),
    stepHistory: whenOpen((editor, direction: 'undo' | 'redo') => (direction === 'undo' ? undo : redo)(editor)),
    markLink: (url, as) => view().dispatch({ effects: markLink.of({ url, as }) }),
    find: (mark, value) => view().contentDOM.querySelector(`[data-${mark}="${CSS.escape(value)}"]`),
    showList(ids) {
      const names = ids && { 'aria-autocomplete': 'list', 'aria-controls': ids.list, 'aria-activedescendant': ids.row };
      view().dispatch({ effects: list.reconfigure(EditorView.contentAttributes.of(names ?? {})) });
    },
    lineBox() {
      const { contentDOM, state } = view();
      const { left, top, width } = contentDOM.getBoundingClientRect();
      const line = view().coordsAtPos(state.selection.main.head) ?? { top, bottom: top };
      return new DOMRect(left, line.top, width, line.bottom - line.top);
    },
    focus: () => view().focus(),
    focusAt(place) {
      view().focus();
      view().dispatch({ selection: { anchor: view().posAtCoords(place, false) } });
    },
  };
}

/** A placeholder of several lines is not cut off, and the box keeps that height once the person writes. */
function fitPlaceholder(editor: EditorView) {
  editor.requestMeasure({
    read: () => editor.contentDOM.querySelector<HTMLElement>('.cm-placeholder')?.offsetHeight,
    write: (height) => (editor.scrollDOM.style.minHeight = height ? `${height}px` : ''),
  });
}

/** The smallest change between two texts: the caret stays where the person is. */
function differenceOf(before: string, after: string) {
  const shorter = Math.min(before.length, after.length);
  let from = 0;
  while (from < shorter && before[from] === after[from]) from += 1;
  let tail = 0;
  while (tail < shorter - from && before.at(-1 - tail) === after.at(-1 - tail)) tail += 1;
  return { from, to: before.length - tail, insert: after.slice(from, after.length - tail) };
}
