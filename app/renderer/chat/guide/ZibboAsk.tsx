import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { neighbour } from '../../composer/neighbours.ts';
import { DockCard } from '../dock/DockCard.tsx';
import { changeAsk, sendAskFeedback, useGuideAsk } from './guideAsk.ts';

const thumbs = [
  { thumb: 'up', label: 'Good', icon: 'thumbUp' },
  { thumb: 'down', label: 'Not good', icon: 'thumbDown' },
] as const;

/** Thumb up or down for a run, with a sentence for those who want to say more. */
export function ZibboAsk({ project }: { project: Folder }) {
  const ask = useGuideAsk((state) => state.ask);
  const [sending, setSending] = useState(false);
  if (!ask || ask.gone || ask.projectPath !== project || !neighbour('feedback')) return null;
  const { heard, jobId, layer, moment } = ask;
  const lines = {
    none: moment === 'first-video' ? 'How is your video?' : 'How was that change?',
    words: ask.thumb === 'up' ? 'What worked?' : 'What went wrong?',
    sent: 'Thank you.',
    'not-sent': 'That could not be sent. What you wrote is in the box below.',
  };

  async function send() {
    setSending(true);
    if (await sendAskFeedback(ask!, heard.trim())) changeAsk(jobId, { layer: 'sent' });
    setSending(false);
  }

  return (
    <DockCard aria-label="Question from Zibbo" data-zibbo-ask className="p-2!">
      <div data-picked={ask.thumb ?? undefined} className="flex items-center gap-1">
        <span data-zibbo-ask-slot={jobId} className="transition-opacity delay-500 starting:opacity-0">
          <Zibbo size={26} />
        </span>
        <p role="status" className="flex-1 pl-1 font-medium">
          {lines[layer]}
        </p>
        {(layer === 'none' || layer === 'words') &&
          thumbs.map(({ icon, label, thumb }) => (
            <IconButton
              key={thumb}
              label={label}
              data-thumb={thumb}
              on={ask.thumb === thumb}
              onClick={() => changeAsk(jobId, { thumb, layer: 'words', parked: true })}
            >
              <Icon name={icon} />
            </IconButton>
          ))}
        <IconButton label="Not now" onClick={() => changeAsk(jobId, { gone: true })}>
          <Icon name="close" size={14} />
        </IconButton>
      </div>
      {layer === 'words' && (
        <form
          className="flex gap-1.5"
          onSubmit={(event) => {
            event.preventDefault();
            if (!sending) void send();
          }}
        >
          <Field
            autoFocus
            data-private
            aria-label={lines.words}
            placeholder="A sentence, if you like"
            className="min-w-0 flex-1"
            value={heard}
            onChange={({ target }) => changeAsk(jobId, { heard: target.value })}
          />
          <Button kind="solid" type="submit" busy={sending}>
            Send
          </Button>
        </form>
      )}
    </DockCard>
  );
}
