/*
 * Reads a project file as text, shows it in a CodeMirror editor and saves what is typed after a
 * pause. React keeps only the reading state and a ref to the view; the text itself lives in the
 * editor. `openEditor` ties the view to `createCodeSaves`, which reads, rewrites and follows the
 * file through the callbacks given to it. Changes on disk come in through the desktop's watcher.
 * Closing saves once more, and text that is lost then is offered as a copy.
 */
import { defaultKeymap, history, historyKeymap } from '@codemirror/commands';
import { Compartment, EditorState } from '@codemirror/state';
import { EditorView, highlightActiveLine, keymap, lineNumbers } from '@codemirror/view';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { copyText } from '../../frame/copyText.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { noteError } from '../../frame/reports.ts';
import { fileName } from '../../media/fileWords.ts';
import type { Film } from '../../studio/film.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { readProjectFile } from '../../studio/saves/projectFiles.ts';
import { codeLook, languageOf } from './codeLook.ts';
import { createCodeSaves } from './codeSaves.ts';
import { Sheet } from './Room.tsx';

/** Milliseconds without a key after which what was typed is saved. */
const PAUSE = 600;
/**
 * One compartment for all editors: it is only the key by which each view's own lock is
 * reconfigured, without losing text or undo history.
 */
const lock = new Compartment();
/**
 * `readOnly` stops commands that would change the text, `editable` takes the typing focus away.
 * Both follow one reason: null means unlocked.
 */
const locked = (why: string | null) => [EditorState.readOnly.of(why !== null), EditorView.editable.of(why === null)];

/** A file's text as it is written, to be changed there; the film follows. */
export function CodeEditor({ path }: { path: ProjectPath }) {
  const film = useFilm();
  const refused = useFilmState(({ locks, savePaused }) => locks.refused ?? savePaused);
  const place = useRef<HTMLDivElement>(null);
  const view = useRef<EditorView>(null);
  const [state, setState] = useState<'reading' | 'there' | 'failed'>('reading');

  useEffect(() => {
    let isOver = false;
    let end = () => {};
    film.picture.read(path).then(
      (text) => {
        // The effect may have ended while the file was read. An editor opened now would have
        // nobody to end it.
        if (isOver) return;
        const editor = openEditor(film, path, text, place.current!);
        view.current = editor.view;
        end = editor.end;
        setState('there');
      },
      (failure: unknown) => {
        // Noted even if the editor is closed by now; only the message on screen depends on its
        // still being open.
        noteError(failure, 'codeEditor');
        if (!isOver) setState('failed');
      },
    );
    return () => {
      isOver = true;
      view.current = null;
      end();
    };
  }, [film, path]);
  // Depends on `state` too: the editor opens unlocked after the reading, so a refusal that was
  // there earlier must be applied once the view exists.
  useEffect(() => view.current?.dispatch({ effects: lock.reconfigure(locked(refused)) }), [refused, state]);

  return (
    <Sheet>
      {refused && (
        <p role="status" className="flex-none px-4 py-2 text-tool text-ink-2">
          {refused}
        </p>
      )}
      {state === 'reading' && <p className="m-auto animate-late text-ink-2">Loading {path}…</p>}
      {state === 'failed' && (
        <div role="alert" className="m-auto flex max-w-md flex-col items-center gap-1 text-center text-read">
          <Icon name="warn" size={26} className="mb-1 text-failed" />
          <b className="font-strong">{fileName(path)}</b>
          <code className="font-mono text-tool wrap-anywhere text-ink-2">{path}</code>
          <p className="text-ink-2">Couldn't load this file. It may be missing or corrupt</p>
        </div>
      )}
      <div ref={place} data-viewer-code-editor className="min-h-0 flex-1 select-text empty:hidden" />
    </Sheet>
  );
}

function openEditor(film: Film, path: ProjectPath, text: string, parent: HTMLElement) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let forget = () => {};
  let isClosed = false;
  const view = new EditorView({
    parent,
    doc: text,
    extensions: [
      lineNumbers(),
      highlightActiveLine(),
      history(),
      keymap.of([...defaultKeymap, ...historyKeymap]),
      EditorView.lineWrapping,
      EditorView.contentAttributes.of({ 'aria-label': `Code of ${fileName(path)}` }),
      languageOf(path),
      codeLook,
      lock.of(locked(null)),
      EditorView.updateListener.of(({ docChanged }) => {
        if (!docChanged) return;
        clearTimeout(timer);
        // Each change starts the pause anew: keys at 0, 300 and 500 ms lead to one save at 1100
        // ms.
        timer = setTimeout(() => void save(), PAUSE);
        forget = film.saves.beforeSettling(save);
      }),
    ],
  });
  const saves = createCodeSaves({
    text,
    written: () => view.state.doc.toString(),
    // Replaces the whole document. The listener above sees this as a change like typing, so it
    // starts the timer as well.
    take: (now) => view.dispatch({ changes: { from: 0, to: view.state.doc.length, insert: now } }),
    read: () => readProjectFile(film.id, path),
    rewrite: (known, next) => film.code.rewrite(path, known, next),
    // While the editor is open the text is still in it; only after closing would it be gone, so
    // only then is a copy offered.
    onUnsaved: (lost) => isClosed && offerCopy(path, lost),
  });
  function save() {
    // Whoever calls first, the timer, the settling or the closing, the waiting timer is dropped so
    // that it does not save a second time.
    clearTimeout(timer);
    forget();
    return saves.save();
  }
  const deaf = desktop.watcher.onChange(({ projectPath }) => projectPath === film.path && void saves.follow());
  return {
    view,
    end() {
      // Set before the last save, because `onUnsaved` looks at it to decide whether to offer the
      // copy.
      isClosed = true;
      void save();
      deaf();
      view.destroy();
    },
  };
}

function offerCopy(path: ProjectPath, text: string) {
  const copy = {
    label: 'Copy it',
    // The notice goes away only if the copying worked; otherwise the text can still be tried
    // again.
    run: (dismiss: () => void) => void copyText(text).then((done) => done && dismiss()),
  };
  const message = `What you wrote last in ${path} was not saved.`;
  noticeChannel('editor').showNotice(message, 'error', copy, { untilDismissed: true });
}
