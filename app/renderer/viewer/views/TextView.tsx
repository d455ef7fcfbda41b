/*
 * Reads a text file and shows it as a document, as source lines or in the code editor. The text is
 * fetched when the address or size changes, and the view then hands its menu entries up to the
 * owner. In Markdown, a selection made with the mouse becomes a quote token in the draft of a
 * question, which the field below the page goes on editing. JSON that parses is shown as a tree
 * that can be folded; if it does not parse, its lines are listed instead.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { ReplyText } from '../../chat/reply/ReplyText.tsx';
import { ForeignTextContext } from '../../composer/prompt/ReplyContext.ts';
import { writePillToken } from '../../composer/references/promptReference.ts';
import { copyText } from '../../frame/copyText.ts';
import { fileName } from '../../media/fileWords.ts';
import { AskAbout } from './AskAbout.tsx';
import { CodeEditor } from './codeEditorLater.ts';
import { JsonTree } from './JsonTree.tsx';
import { readText } from './readText.ts';
import { Sheet } from './Room.tsx';
import { TextListing } from './TextListing.tsx';
import { useQuoted } from './useQuoted.ts';
import type { ViewedFile } from './viewedFile.ts';

interface TextViewProps extends ViewedFile {
  kind: 'markdown' | 'json';
  /** Stands there for what cannot be read. */
  instead: ReactNode;
  onClose: () => void;
  /** Hands up what the file's menu offers of a text; null once it is not shown. */
  onEntries: (entries: ReactNode) => void;
}

/** A text to be read; a passage of it goes into a question to the agent. */
export function TextView({ address, file, instead, kind, onClose, onEntries, path }: TextViewProps) {
  // Undefined while the first read is under way, null when there is nothing to read. The first
  // shows an empty sheet, the second what stands in `instead`.
  const [text, setText] = useState<string | null>();
  const [shown, setShown] = useState<'document' | 'code' | 'edit'>('document');
  // `round` is the key of the tree. Each press on "Open all" or "Close all" raises it, which
  // mounts the tree afresh, so the press works even when `open` keeps its value and branches were
  // folded by hand.
  const [fold, setFold] = useState({ open: true, round: 0 });
  const [draft, setDraft] = useState('');
  const page = useRef<HTMLDivElement>(null);
  // The token added last with its trailing space, kept so that a third click can take exactly that
  // off the draft again.
  const quoted = useRef('');
  const markQuoted = useQuoted(draft);
  useEffect(() => {
    const over = new AbortController();
    // An aborted read also ends in undefined, which would pass for an unreadable file; the check
    // keeps a late answer from replacing the newer text.
    void readText(address, file.sizeBytes, over.signal).then((read) => over.signal.aborted || setText(read ?? null));
    return () => over.abort();
  }, [address, file.sizeBytes]);
  useEffect(() => {
    // Until there is a text no entries are handed up, and so there is nothing to withdraw.
    if (typeof text !== 'string') return;
    const isCode = shown !== 'document';
    onEntries(
      <>
        <MenuItem onClick={() => setShown(isCode ? 'document' : 'code')}>
          {isCode ? 'Show as document' : 'Show as code'}
        </MenuItem>
        {shown !== 'edit' && <MenuItem onClick={() => setShown('edit')}>Edit the code</MenuItem>}
        <MenuItem onClick={() => void copyText(text)}>Copy text</MenuItem>
        <MenuSeparator />
      </>,
    );
    // Runs before each new set as well as at the end. A new `onEntries` function also sets this
    // off, so the owner should pass a stable one.
    return () => onEntries(null);
  }, [onEntries, shown, text]);
  // The value is wrapped, so a file holding just `null` still counts as parsed. An empty text
  // gives undefined and is listed as lines.
  const json = useMemo(() => (kind === 'json' && text ? parse(text) : undefined), [kind, text]);

  // It is read anew at every save, which must not take the editor away.
  if (shown === 'edit') return <CodeEditor path={path} />;
  if (text === undefined) return <Sheet>{null}</Sheet>;
  if (text === null) return instead;

  /** `clicks`: with the third the paragraph takes the place of the word that the second had chosen. */
  function quote(clicks: number) {
    const selection = getSelection();
    const words = selection?.toString().trim();
    // A plain click leaves a collapsed selection and quotes nothing.
    if (!words || selection!.isCollapsed || kind !== 'markdown') return;
    // Both ends must lie in the page; a selection dragged out of it is left alone.
    const isInside = [selection!.anchorNode, selection!.focusNode].every((end) => page.current!.contains(end));
    if (!isInside) return;
    const token = writePillToken({ t: 'quote', file: path, text: words });
    // Cloned, because the selection's own range changes with the next selection.
    markQuoted(token, selection!.getRangeAt(0).cloneRange());
    // Read before the next line overwrites it, since the updater below may run later.
    const replaced = clicks > 2 ? quoted.current : '';
    quoted.current = `${token} `;
    setDraft((before) => {
      // With the draft "Why ", a double click on a word makes it "Why W ", and the third click
      // cuts "W " and adds the paragraph: "Why P ". If something was typed after the token, the
      // draft no longer ends with it and the word stays.
      const kept = replaced && before.endsWith(replaced) ? before.slice(0, -replaced.length) : before;
      // A passage already quoted is not added twice, and a space goes in between only if the draft
      // does not end with one.
      return kept.includes(token) ? kept : `${kept}${kept && !/\s$/.test(kept) ? ' ' : ''}${token} `;
    });
  }
  const foldAll = (open: boolean) => setFold(({ round }) => ({ open, round: round + 1 }));
  const isTree = shown === 'document' && json !== undefined;

  return (
    <Sheet>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <div
          ref={page}
          data-viewer-text={kind}
          onMouseUp={({ detail }) => quote(detail)}
          className="mx-auto max-w-[760px] px-16 py-8 select-text [&_[data-reply-heading='1']]:text-[22px] [&_[data-reply-heading='1']]:leading-7 [&_[data-reply-heading='2']]:text-title [&_[data-reply-heading='3']]:text-body"
        >
          {isTree ? (
            <JsonTree key={fold.round} value={json.value} open={fold.open} />
          ) : shown === 'document' && kind === 'markdown' ? (
            <ForeignTextContext value="document">
              <ReplyText text={text} />
            </ForeignTextContext>
          ) : (
            <TextListing kind={kind} text={text} />
          )}
        </div>
      </div>
      {kind === 'markdown' && <AskAbout name={fileName(path)} draft={draft} onChange={setDraft} onClose={onClose} />}
      <div role="toolbar" aria-label="Text" className="flex h-11 flex-none items-center gap-2 px-2.5">
        <Segmented
          label="Show as"
          value={shown}
          options={[
            { value: 'document', label: 'Document' },
            { value: 'code', label: 'Code' },
          ]}
          onChange={setShown}
        />
        {isTree && (
          <>
            <Button onClick={() => foldAll(true)}>Open all</Button>
            <Button onClick={() => foldAll(false)}>Close all</Button>
          </>
        )}
        <span className="flex-1" />
        <Button onClick={() => void copyText(text)}>Copy text</Button>
      </div>
    </Sheet>
  );
}

/**
 * Returns undefined for text that is not valid JSON, which sends the view to the plain listing
 * instead of failing the render.
 */
function parse(text: string): { value: unknown } | undefined {
  try {
    return { value: JSON.parse(text) as unknown };
  } catch {
    return undefined;
  }
}
