/*
 * Tells how the last post ended: it is out, or it waits for its time. Both cases share one card,
 * and the view picks the badge, the words and whether a link to the post may show. The button puts
 * this result away by project path, which leads back to the form.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { StatusCard } from '@vantora/kit/panels/StatusCard.tsx';
import { platformWords } from '../platforms.data.ts';
import { lastJobOf } from '../publishState.ts';
import { putAway } from '../publishStore.ts';
import type { ScreenProps } from './screenProps.ts';

export function PostedScreen({ project, state, view }: ScreenProps & { view: 'published' | 'scheduled' }) {
  const { name, openOn } = platformWords[state.platform];
  // The job of the current progress wins over the last one the state knows. Either may be missing,
  // so the title falls back to the project's name and the link is left out.
  const job = state.progress?.job ?? lastJobOf(state);
  // Passes a missing time on as undefined, which lets the scheduled sentence fall back to 'the day
  // you chose'. Otherwise it writes date and time in the person's own locale and time zone.
  const time = (text: string | undefined) =>
    text && new Date(text).toLocaleString(undefined, { dateStyle: 'long', timeStyle: 'short' });
  const isOut = view === 'published';
  return (
    <StatusCard
      badge={isOut ? 'check' : 'clock'}
      title={isOut ? `It’s on ${name}` : 'Scheduled'}
      actions={
        <>
          {isOut && job?.url && <ExternalLinkButton href={job.url}>{openOn}</ExternalLinkButton>}
          <Button onClick={() => putAway(project.path)}>{isOut ? 'Publish again' : 'Publish another'}</Button>
        </>
      }
    >
      {isOut
        ? `“${job?.title ?? project.name}” was posted${job?.published_at ? ` on ${time(job.published_at)}` : ''}.`
        : `“${job?.title ?? project.name}” goes to ${name} on ${time(job?.scheduled_at) ?? 'the day you chose'}. Vantora does not have to be open.`}
    </StatusCard>
  );
}
