import { defaultKeymap, history, historyKeymap, insertNewline } from '@codemirror/commands';
import { Compartment, EditorState, Prec, Transaction } from '@codemirror/state';
import { EditorView, keymap, placeholder as placeholderText } from '@codemirror/view';
import { useEffect, useImperativeHandle, useLayoutEffect, useRef, type Ref } from 'react';
import { mentionMenu, type Mention } from '../mentions/mentionMenu.ts';
import { insertTokens } from './insertTokens.ts';
import { pills } from './pills.ts';
import { promptClipboard } from './promptClipboard.ts';
import { promptDrops } from './promptDrops.ts';

export interface PromptHandle {
  insertTokens(tokens: readonly string[]): void;
  focus(): void;
}

interface PromptBoxProps {
  /** Words with the tokens of what they name. */
  value: string;
  onChange: (value: string) => void;
  /** "Enter": a new line needs Shift. "Mod-Enter": for longer texts. */
  sendKey: 'Enter' | 'Mod-Enter';
  onSend: () => void;
  /** Up in an empty box; answers whether it did anything. */
  onUp?: () => boolean;
  onEscape?: () => boolean;
  /** Answers the tokens that stand for files which were dropped or pasted. */
  onFiles: (files: File[]) => string[];
  /** What "@" offers. */
  mentions: () => Promise<Mention[]>;
  label: string;
  placeholder: string;
  autoFocus?: boolean;
  ref?: Ref<PromptHandle>;
}

const look = EditorView.theme({
  '&': { height: '100%', backgroundColor: 'transparent', color: 'inherit' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'inherit', lineHeight: 'inherit', overflow: 'auto', scrollbarWidth: 'thin' },
  '.cm-content': { padding: '0', caretColor: 'var(--accent-ink)', minHeight: '100%' },
  '.cm-line': { padding: '0' },
  // Out of the line: the caret would be as tall as all of it.
  '.cm-placeholder': { position: 'absolute', color: 'var(--ink-3)', whiteSpace: 'normal', pointerEvents: 'none' },
});

/** The text box of every composer: words, with pills for what they name. */
export function PromptBox({ ref, ...props }: PromptBoxProps) {
  const place = useRef<HTMLDivElement>(null);
  const view = useRef<EditorView>(null);
  const settings = useRef(new Compartment());
  /** The handlers of the newest render. */
  const now = useRef(props);
  /** The text that the editor has told last, or was given. */
  const known = useRef(props.value);
  const { label, placeholder, value } = props;

  useLayoutEffect(() => {
    now.current = props;
  });

  useLayoutEffect(() => {
    const { autoFocus, sendKey, value: text } = now.current;
    const send = () => {
      now.current.onSend();
      return true;
    };
    const isEmpty = (editor: EditorView) => editor.state.doc.length === 0;
    const editor = new EditorView({
      parent: place.current!,
      state: EditorState.create({
        doc: text,
        selection: { anchor: text.length },
        extensions: [
          history(),
          Prec.high(
            keymap.of([
              { key: sendKey, run: send },
              ...(sendKey === 'Enter' ? [{ key: 'Mod-Enter', run: send }] : []),
              { key: 'Shift-Enter', run: insertNewline },
              { key: 'ArrowUp', run: (editor) => isEmpty(editor) && (now.current.onUp?.() ?? false) },
              { key: 'Escape', run: () => now.current.onEscape?.() ?? false },
            ]),
          ),
          keymap.of([...historyKeymap, ...defaultKeymap]),
          pills,
          promptClipboard,
          mentionMenu(() => now.current.mentions()),
          promptDrops((files) => now.current.onFiles(files)),
          EditorView.lineWrapping,
          EditorView.updateListener.of(({ docChanged, state }) => {
            const next = state.doc.toString();
            if (!docChanged || next === known.current) return;
            known.current = next;
            now.current.onChange(next);
          }),
          look,
          settings.current.of([]),
        ],
      }),
    });
    view.current = editor;
    if (autoFocus) editor.focus();
    return () => editor.destroy();
  }, []);

  useEffect(() => {
    const attributes = { 'aria-label': label, class: 'chat-input', spellcheck: 'true', autocapitalize: 'sentences' };
    view.current?.dispatch({
      effects: settings.current.reconfigure([
        placeholderText(placeholder),
        EditorView.contentAttributes.of(attributes),
      ]),
    });
  }, [label, placeholder]);

  useLayoutEffect(() => {
    if (value === known.current) return;
    known.current = value;
    const editor = view.current!;
    const { doc, selection } = editor.state;
    const { from, to, insert } = differenceOf(doc.toString(), value);
    editor.dispatch({
      changes: { from, to, insert },
      // Whoever writes at the end goes on there, also behind words that have just come back.
      ...(selection.main.head === doc.length && { selection: { anchor: value.length } }),
      // What the app changes is no step of the person's own undo.
      annotations: Transaction.addToHistory.of(false),
    });
  }, [value]);

  useImperativeHandle(ref, () => ({
    insertTokens: (tokens) => insertTokens(view.current!, tokens),
    focus: () => view.current!.focus(),
  }));

  return <div ref={place} data-prompt-box className="h-full min-h-0 select-text" />;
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
