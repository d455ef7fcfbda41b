import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { Rewrite } from '@vantora/studio-contracts/bridge/areas/prompt.ts';
import { useEffect, useRef, useState } from 'react';
import { engineInUse, pickInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { plainWords } from '../../composer/references/promptReference.ts';

type Rewrites = { at: 'idle' | 'writing' | 'failed' } | { at: 'shown'; options: Rewrite[] };

interface ImproveWordsProps {
  idea: string;
  /** What the film follows, in words. */
  reference: string;
  path: 'copy' | 'footage';
  onIdea: (idea: string) => void;
}

/** Other words for what the person has written: pointing at some shows them in the sheet, a press takes them. */
export function ImproveWords({ idea, onIdea, path, reference }: ImproveWordsProps) {
  const [rewrites, setRewrites] = useState<Rewrites>({ at: 'idle' });
  const [before, setBefore] = useState<string>();
  const own = useRef(idea);
  const typed = useRef(idea);
  useEffect(() => {
    typed.current = idea;
  });
  const latest = useRef(0);
  // Only Claude Code answers such short questions.
  const hasClaude = useAgentChoice(({ engines }) =>
    engines.some(({ id, state }) => id === 'claude' && state === 'ready'),
  );
  const model = useAgentChoice((choice) =>
    engineInUse(choice, null)?.id === 'claude' ? pickInUse(choice, null).model : undefined,
  );
  useEffect(() => () => void (latest.current += 1), []);

  async function write() {
    const mine = ++latest.current;
    setRewrites({ at: 'writing' });
    const purpose = path === 'footage' ? 'editing' : 'video';
    const options = await desktop.prompt
      .improve({ idea: plainWords(idea), reference, path, purpose, ...(model && { model }) })
      .catch(() => null);
    if (mine !== latest.current) return;
    // The person may have written on meanwhile.
    own.current = typed.current;
    setRewrites(options ? { at: 'shown', options } : { at: 'failed' });
  }
  function close() {
    latest.current += 1;
    if (rewrites.at === 'shown') onIdea(own.current);
    setRewrites({ at: 'idle' });
  }
  function pick(text: string) {
    setBefore(own.current);
    own.current = text;
    onIdea(text);
    setRewrites({ at: 'idle' });
  }

  if (!hasClaude) return null;
  return (
    <>
      {before !== undefined && before !== idea && rewrites.at === 'idle' && (
        <IconButton
          label="Undo"
          onClick={() => {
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
        onOpenChange={(open) => (open ? void write() : close())}
        trigger={
          <IconButton label="Improve with Zibbo" hint="Improve" busy={rewrites.at === 'writing'}>
            <Icon name="edit" />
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
              onPointerEnter={() => onIdea(text)}
              onPointerLeave={() => onIdea(own.current)}
              onFocus={() => onIdea(text)}
              onBlur={() => onIdea(own.current)}
              onClick={() => pick(text)}
              className="line-clamp-4 rounded-control px-2 py-1.5 text-left hover:bg-hover"
            >
              {text}
            </button>
          ))}
        <TextButton className="self-start px-2 py-1 text-tool" onClick={() => void write()}>
          Write others
        </TextButton>
      </Popover>
    </>
  );
}
