/*
 * A small form that sends words and files through `overlay.pill`, either to the project that was
 * open when the form appeared or as a new video. The draft belongs to the parent and is changed
 * only through `onDraft`; the form keeps the target, the stage of the work and the last problem.
 * Picking files and sending both run through `ask`, which sets the stage, turns a failure into an
 * answer, and empties the draft once it is sent. After that a short word of confirmation replaces
 * the form until it closes.
 */
import { failureText } from '@vantora/kit/failureText.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type {
  ComposeAnswer,
  PickedFile,
  PresenceView,
} from '@vantora/studio-contracts/bridge/areas/presenceOverlay.ts';
import { useEffect, useState } from 'react';
import { overlay } from './overlay.ts';

const MOST_WORDS = 32_000;
/** He says that he has heard it, and goes back to his place. */
const HEARD_MS = 1260;

/** What is written, and not sent yet. */
export interface ComposeDraft {
  /**
   * As typed; the blanks around it are cut only when it is sent.
   */
  words: string;
  files: PickedFile[];
}
export const emptyDraft: ComposeDraft = { words: '', files: [] };

interface ComposeProps {
  draft: ComposeDraft;
  /**
   * Takes a function and not a finished draft: the person can go on typing while files are picked,
   * and those words must not be lost when the files arrive.
   */
  onDraft: (change: (before: ComposeDraft) => ComposeDraft) => void;
  target: PresenceView['target'];
  onClose: () => void;
}

/** A request to Vantora without a change of windows: for a new video, or for the project that is open there. */
export function Compose({ draft: { files, words }, onDraft, target, onClose }: ComposeProps) {
  // A project that is opened meanwhile is not the one that the person writes to.
  const [project, setProject] = useState(target);
  // Runs from `writing` to `picking` and back, or through `sending` to `sent`. A failed sending
  // goes back to `writing`.
  const [at, setAt] = useState<'writing' | 'picking' | 'sending' | 'sent'>('writing');
  const [problem, setProblem] = useState<string>();
  useEffect(() => {
    if (at !== 'sent') return undefined;
    const timer = setTimeout(onClose, HEARD_MS);
    // If the form goes away earlier, `onClose` must not be called later for one that is opened
    // anew.
    return () => clearTimeout(timer);
  }, [at, onClose]);

  async function ask(doing: typeof at, action: Parameters<typeof overlay.pill>[0]): Promise<ComposeAnswer | undefined> {
    setAt(doing);
    // The problem of the last try goes as soon as a new one starts.
    setProblem(undefined);
    // A rejected call becomes an answer of the kind `error`, so the callers need no catch and the
    // stage cannot hang at `sending`.
    const answer = await overlay.pill(action).catch((failure: unknown) => ({
      kind: 'error' as const,
      message: failureText(failure, 'Could not send. Open Vantora to try again.'),
    }));
    // Anything but `sent` opens the form for writing again, picked files as well as errors.
    setAt(answer.kind === 'sent' ? 'sent' : 'writing');
    if (answer.kind === 'error') setProblem(answer.message);
    // Only now is the draft emptied. After an error, words and files are still there for another
    // try.
    if (answer.kind === 'sent') onDraft(() => emptyDraft);
    return answer;
  }
  async function addFiles() {
    const answer = await ask('picking', { kind: 'pick-files' });
    // New files come after those already in the draft. Any other answer leaves the list alone.
    if (answer?.kind === 'files') setFiles((before) => [...before, ...answer.files]);
  }
  function setFiles(change: (before: PickedFile[]) => PickedFile[]) {
    onDraft((before) => ({ ...before, files: change(before.files) }));
  }
  // A file without words is enough to send; blanks alone are not.
  const isEmpty = words.trim() === '' && files.length === 0;
  async function send() {
    // Enter reaches this without the send button, so the check has to be here too. It also keeps a
    // second Enter from sending twice, and holds back sending while files are picked.
    if (isEmpty || at !== 'writing') return;
    // Files go by their tokens; name and picture serve only to show them here.
    const request = { words: words.trim(), files: files.map(({ token }) => token) };
    // The token is that of the project kept in this form. Once the person has chosen a new video
    // instead, `project` is null and the request carries no project token.
    await ask(
      'sending',
      project ? { kind: 'send', ...request, token: project.token } : { kind: 'new-video', ...request },
    );
  }

  if (at === 'sent') {
    return (
      <p role="status" data-part className="rounded-panel border border-line bg-raised px-3 py-2.5 text-read">
        On it.
      </p>
    );
  }
  return (
    <form
      data-part
      data-zibbo-control
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void send();
      }}
      className="grid w-[320px] gap-2 rounded-panel border border-line bg-raised p-2.5"
    >
      <div className="flex items-center gap-1 text-tool text-ink-2">
        <span className="min-w-0 flex-1 truncate" title={project?.name}>
          {project ? `To ${project.name}` : 'New video'}
        </span>
        {project && (
          <button type="button" className="text-ink-2 underline hover:text-ink" onClick={() => setProject(null)}>
            Start a new video instead
          </button>
        )}
        <IconButton label="Close" hint={false} size="mini" onClick={onClose}>
          <Icon name="close" size={14} />
        </IconButton>
      </div>
      <TextArea
        aria-label="Ask Zibbo"
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- the person has just opened it to write
        autoFocus
        placeholder={project ? 'What should change?' : 'An idea, a link, or a file'}
        maxLength={MOST_WORDS}
        disabled={at === 'sending'}
        value={words}
        onChange={({ target: field }) => onDraft((before) => ({ ...before, words: field.value }))}
        onKeyDown={(event) => {
          // Shift and Enter make a new line, and an Enter that confirms a word in an input method
          // must not send half a sentence.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          // Keeps the Enter that sends from also adding a line to the text.
          event.preventDefault();
          void send();
        }}
        className="max-h-40 overflow-y-auto"
      />
      {files.length > 0 && (
        <ul className="flex max-h-32 flex-wrap gap-1.5 overflow-y-auto">
          {files.map(({ name, picture, token }) => (
            <li
              key={token}
              className="flex max-w-full items-center gap-1.5 rounded-control bg-field py-1 pr-1 pl-1.5 text-tool"
            >
              {picture === null ? (
                <Icon name="file" size={14} />
              ) : (
                <img alt="" src={picture} className="size-6 rounded-[3px] object-cover" />
              )}
              <span className="min-w-0 truncate">{name}</span>
              <IconButton
                label={`Remove ${name}`}
                hint={false}
                size="mini"
                onClick={() => setFiles((before) => before.filter((file) => file.token !== token))}
              >
                <Icon name="close" size={12} />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
      {problem !== undefined && (
        <p role="status" className="text-tool text-failed">
          {problem}
        </p>
      )}
      <div className="flex items-center justify-between">
        <IconButton label="Add a file" hint={false} busy={at === 'picking'} onClick={() => void addFiles()}>
          <Icon name="plus" />
        </IconButton>
        <SendButton onSubmit={() => void send()} empty={isEmpty} sending={at === 'sending'} />
      </div>
    </form>
  );
}
