/*
 * Renders a small card that asks how a run turned out and keeps the reply in the shared ask state,
 * which `useGuideAsk` reads and `changeAsk` writes. Picking a thumb moves the ask to its `words`
 * layer, the line of text follows that layer, and "Not now" marks the ask gone, which makes the
 * card render nothing.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { neighbour } from '../../composer/neighbours.ts';
import { DockCard } from '../dock/DockCard.tsx';
import { changeAsk, useGuideAsk, type GuideAsk } from '../../composer/guide/guideAsk.ts';
import { ZibboAskLanding } from './ZibboAskLanding.tsx';

const thumbs = [
  { thumb: 'up', label: 'Good', icon: 'thumbUp' },
  { thumb: 'down', label: 'Not good', icon: 'thumbDown' },
] as const;

/** Thumb up or down for a run. Those who want to say more write it in the chat's box. */
export function ZibboAsk({ project }: { project: Folder }) {
  const ask = useGuideAsk((state) => state.ask);
  // One ask is held for the whole app, so the card hides one that belongs to another project.
  // Without a feedback neighbour nothing is asked either.
  if (!ask || ask.gone || ask.projectPath !== project || !neighbour('feedback')) return null;
  const { jobId, layer, moment } = ask;
  // Keyed by `layer`. The thumbs show in `none` and `words`, so a pick can still be switched until
  // the ask moves on to sending.
  const lines = {
    none: moment === 'first-video' ? 'How is your video?' : 'How was that change?',
    words: ask.thumb === 'up' ? 'What worked?' : 'What went wrong?',
    sending: 'Sending…',
    sent: 'Thank you.',
    'not-sent': 'That could not be sent. What you wrote is in the box below.',
  };
  // Each answer, "Not now" included, gives the focus to the composer, so typing can go on without
  // a click.
  function answer(change: Partial<GuideAsk>) {
    changeAsk(jobId, change);
    focusComposer();
  }

  return (
    <DockCard aria-label="Question from Zibbo" data-zibbo-ask className="p-2!">
      <div data-picked={ask.thumb ?? undefined} className="flex items-center gap-1">
        <ZibboAskLanding key={jobId} jobId={jobId} afterMs={500} />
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
              onClick={() => answer({ thumb, layer: 'words', parked: true })}
            >
              <Icon name={icon} />
            </IconButton>
          ))}
        <IconButton label="Not now" onClick={() => answer({ gone: true })}>
          <Icon name="close" size={14} />
        </IconButton>
      </div>
    </DockCard>
  );
}
