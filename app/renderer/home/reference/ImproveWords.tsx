/*
 * Asks for other wordings of the person's idea and offers them in a popover, where one can be
 * previewed, taken and later undone. The trigger starts the writing; pressed again while it runs,
 * it gives up, because the popover is still closed and asks to open. Each request carries a number
 * from a shared counter, and closing, unmounting or asking again raises that counter so that late
 * answers are ignored. The idea itself belongs to the parent: a taken text goes out through onIdea
 * and comes back as a prop.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { Rewrite } from '@vantora/studio-contracts/bridge/areas/prompt.ts';
import { useEffect, useRef, useState } from 'react';
import { engineInUse, pickInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { plainWords } from '../../composer/references/promptReference.ts';

/**
 * The options exist only in 'shown', so no other state can hold a list from an earlier request.
 */
type Rewrites = { at: 'idle' | 'writing' | 'failed' } | { at: 'shown'; options: Rewrite[] };

interface ImproveWordsProps {
  idea: string;
  /** What the film follows, in words. */
  reference: string;
  /**
   * Sent along as it is, and also decides the purpose: 'footage' asks for 'editing', 'copy' for
   * 'video'.
   */
  path: 'copy' | 'footage';
  onIdea: (idea: string) => void;
  /** Others are being written: what stands there must stay until they have come. */
  onWriting: (isWriting: boolean) => void;
  /** The sheet shall show these meanwhile; null: the person's own. */
  onPreview: (words: string | null) => void;
}

/** Other words for what the person has written: pointing at some shows them in the sheet, a press takes them. */
export function ImproveWords({ idea, onIdea, onPreview, onWriting, path, reference }: ImproveWordsProps) {
  const [rewrites, setRewrites] = useState<Rewrites>({ at: 'idle' });
  // The idea as it stood before the last pick; undefined when there is nothing to undo.
  const [before, setBefore] = useState<string>();
  // Number of the newest request. It is a ref because write must see its current value after the
  // await, not the one from its own render.
  const latest = useRef(0);
  // Only Claude Code answers such short questions.
  const hasClaude = useAgentChoice(({ engines }) =>
    engines.some(({ id, state }) => id === 'claude' && state === 'ready'),
  );
  // Undefined when another engine is in use, since its model would mean nothing here; the request
  // then leaves the field out.
  const model = useAgentChoice((choice) =>
    engineInUse(choice, null)?.id === 'claude' ? pickInUse(choice, null).model : undefined,
  );
  const isWriting = rewrites.at === 'writing';
  // The cleanup reports false on unmount too, so the parent is not left waiting for an answer that
  // nobody will take.
  useEffect(() => {
    onWriting(isWriting);
    return () => onWriting(false);
  }, [isWriting, onWriting]);
  // Makes a pending answer stale and ends the preview on unmount. It also runs when onPreview
  // changes, so the parent must pass a stable function: a new one during the writing would drop
  // the answer.
  useEffect(
    () => () => {
      latest.current += 1;
      onPreview(null);
    },
    [onPreview],
  );

  async function write() {
    // With two quick requests the first holds 1 and the second 2; when the first answers, 1 is no
    // longer the latest and its result is dropped.
    const mine = ++latest.current;
    onPreview(null);
    setRewrites({ at: 'writing' });
    const purpose = path === 'footage' ? 'editing' : 'video';
    // A rejected call becomes null, which leads to 'failed' below. An empty list is not null and
    // counts as shown.
    const options = await desktop.prompt
      .improve({ idea: plainWords(idea), reference, path, purpose, ...(model && { model }) })
      .catch(() => null);
    if (mine === latest.current) setRewrites(options ? { at: 'shown', options } : { at: 'failed' });
  }
  // Does not stop the request itself; raising the counter only makes its answer count for nothing.
  function close() {
    latest.current += 1;
    onPreview(null);
    setRewrites({ at: 'idle' });
  }
  // The old idea is kept before the new one goes out, as the undo button needs both and shows only
  // while they differ.
  function pick(text: string) {
    setBefore(idea);
    onIdea(text);
    close();
  }

  // Stands after all the hooks, which must run in the same order at each render.
  if (!hasClaude) return null;
  return (
    <>
      {before !== undefined && before !== idea && rewrites.at === 'idle' && (
        <IconButton
          label="Undo"
          onClick={() => {
            // Brings back the whole text from before the pick, so edits made to the picked words
            // go with it. Forgetting it afterwards hides the button.
            onIdea(before);
            setBefore(undefined);
          }}
        >
          <Icon name="undo" />
        </IconButton>
      )}
      <Popover
        side="top"
        align="end"
        aria-label="Other words"
        className="flex w-[320px] flex-col gap-0.5 p-1!"
        open={rewrites.at === 'shown' || rewrites.at === 'failed'}
        onOpenChange={(open) => (open && !isWriting ? void write() : close())}
        trigger={
          <IconButton label={isWriting ? 'Stop improving' : 'Improve with Zibbo'} hint={isWriting || 'Improve'}>
            {isWriting ? <Spinner /> : <Icon name="edit" />}
          </IconButton>
        }
      >
        {rewrites.at === 'failed' && (
          <p role="alert" className="p-2 text-failed">
            Couldn’t improve it. Try again.
          </p>
        )}
        {rewrites.at === 'shown' &&
          rewrites.options.map(({ kind, text }) => (
            <button
              key={kind}
              type="button"
              data-rewrite={kind}
              onPointerEnter={() => onPreview(text)}
              onPointerLeave={() => onPreview(null)}
              // The list opens with the focus on its first line, which nobody has pointed at.
              onFocus={({ currentTarget }) => currentTarget.matches(':focus-visible') && onPreview(text)}
              onBlur={() => onPreview(null)}
              onClick={() => pick(text)}
              className="line-clamp-4 rounded-control px-2 py-1.5 text-left hover:bg-hover"
            >
              {text}
            </button>
          ))}
        <span className="flex justify-between px-2 py-1">
          <TextButton className="text-tool" onClick={() => void write()}>
            Write others
          </TextButton>
          <TextButton className="text-tool" onClick={close}>
            Keep mine
          </TextButton>
        </span>
      </Popover>
    </>
  );
}
