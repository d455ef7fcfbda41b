/*
 * Draws the form for an Instagram reel or a LinkedIn post from the publish state and sends each
 * change back through editOther. Both share the text, cover, schedule and foot; they differ in the
 * feed switch and the audience choice. Problems come from checkFields for the text, lengthProblem
 * for the film and scheduleProblem for the time. A wrong text still lets the button be pressed and
 * is then alerted, while the other two, or a missing audience, lock it.
 */
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { checkFields, countIn, limitsOf } from '@vantora/studio-contracts/publish/publishFields.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { platformWords } from '../platforms.data.ts';
import { connectionOf, formOf } from '../publishState.ts';
import { editOther } from '../publishStore.ts';
import { Counted } from './Counted.tsx';
import { CoverRow } from './CoverRow.tsx';
import { FormFoot } from './FormFoot.tsx';
import type { ScreenProps } from './screenProps.ts';
import { ScheduleRow, scheduleProblem } from './ScheduleRow.tsx';

/**
 * Read once when the module loads. By type each limit may be undefined, hence the ! wherever a max
 * is taken.
 */
const { caption: longestCaption, hashtags, mentions } = limitsOf('instagram');
const { commentary: longestPost } = limitsOf('linkedin');
/**
 * The keys are the values stored as visibility; the options of the select and the hint under it
 * both come from here.
 */
const audiences = {
  PUBLIC: { label: 'Anyone', hint: 'Anyone on or off LinkedIn can see it.' },
  CONNECTIONS: { label: 'Connections only', hint: 'Only people you are connected with can see it.' },
};
/** Of the film, in seconds. */
const lengths: Record<'instagram' | 'linkedin', { least: Seconds; most: Seconds }> = {
  instagram: { least: 3, most: 15 * 60 },
  linkedin: { least: 3, most: 15 * 60 },
};

function lengthProblem(platform: 'instagram' | 'linkedin', seconds: Seconds | undefined): string | undefined {
  const { least, most } = lengths[platform];
  // An unknown length blocks nothing. Both ends are allowed: 3 and 900 seconds pass, 2.9 and 901
  // do not.
  if (seconds === undefined) return undefined;
  if (seconds < least)
    return `This video is shorter than ${least} seconds, which ${platformWords[platform].name} does not take.`;
  return seconds > most ? `This video is too long. ${platformWords[platform].limit}` : undefined;
}

/** Reels and posts need little: their words, who sees them, and when. */
export function OtherForm({ platform, project, state }: ScreenProps & { platform: 'instagram' | 'linkedin' }) {
  const { attempted, status, timeRefused } = state;
  const form = state[platform];
  const edit = (fields: Parameters<typeof editOther>[2]) => editOther(project.path, platform, fields);
  // Given to the schedule row and to the check that locks the button, so that both judge a time by
  // the same platform and the same end of the connection.
  const place = { platform, until: connectionOf(state)?.expiresAt };
  // No audience is assumed for LinkedIn: null locks the button until the user has chosen one.
  const lacksAudience = platform === 'linkedin' && state.linkedin.visibility === null;
  const checked = checkFields(platform, formOf(state));
  // This code is taken as a fault of the caption or post text, though neither form has a title.
  // Other codes from the check are not shown here.
  const isWrong = 'error_code' in checked && checked.error_code === 'invalid_title';
  // Each platform counts in its own unit: a simple emoji is 2 in the UTF-16 units used for
  // Instagram and 1 in the code points used for LinkedIn.
  const words = platform === 'instagram' ? state.instagram.caption : state.linkedin.text;
  // An empty text shows its error only after a press, a written one at once. While the status
  // names no features, the cover is offered and the schedule is not.
  return (
    <>
      <Counted
        label={platform === 'instagram' ? 'Caption' : 'Post text'}
        count={countIn(words, platform === 'instagram' ? 'utf16' : 'code_points')}
        limit={(platform === 'instagram' ? longestCaption : longestPost)!.max}
      >
        <TextArea
          aria-label={platform === 'instagram' ? 'Caption' : 'Post text'}
          value={words}
          error={isWrong && (attempted || words !== '') ? textProblem(platform, words) : undefined}
          onChange={({ target: { value } }) => edit(platform === 'instagram' ? { caption: value } : { text: value })}
        />
      </Counted>
      {(status?.features?.covers ?? true) && (
        <CoverRow
          project={project}
          seconds={status?.seconds}
          value={form.coverAt}
          onChange={(coverAt) => edit({ coverAt })}
        />
      )}
      {platform === 'instagram' ? (
        <span className="flex items-center justify-between">
          Show in the feed too
          <Switch
            label="Show in the feed too"
            checked={state.instagram.shareToFeed}
            onCommit={(shareToFeed) => edit({ shareToFeed })}
          />
        </span>
      ) : (
        <div>
          <span className="flex items-center justify-between">
            Who can see this post
            <Select
              bare
              label="Who can see this post"
              value={state.linkedin.visibility ?? ''}
              placeholder="Choose"
              options={Object.entries(audiences).map(([value, { label }]) => ({ value, label }))}
              onChange={(value) => value && edit({ visibility: value as keyof typeof audiences })}
              className={lacksAudience ? 'text-waiting' : undefined}
            />
          </span>
          <p className="text-micro text-ink-3">
            {state.linkedin.visibility
              ? audiences[state.linkedin.visibility].hint
              : 'Choose who can see this post to publish.'}
          </p>
        </div>
      )}
      {status?.features?.schedule && (
        <ScheduleRow
          {...place}
          value={form.scheduledAt}
          refused={timeRefused}
          onChange={(scheduledAt) => edit({ scheduledAt })}
        />
      )}
      <FormFoot
        path={project.path}
        state={state}
        alert={
          attempted && isWrong ? `Fix the ${platform === 'instagram' ? 'caption' : 'post text'} to publish.` : undefined
        }
        blocked={lengthProblem(platform, status?.seconds)}
        disabled={lacksAudience || scheduleProblem(form.scheduledAt, place) !== undefined}
      />
    </>
  );
}

/**
 * Meant for a text that the check has already refused. It rules out the causes that can be
 * counted, and the sentence about a character is what remains.
 */
function textProblem(platform: 'instagram' | 'linkedin', words: string): string {
  if (platform === 'linkedin') {
    // A text 12 code points over the limit reads "too long by 12"; exactly at the limit this is 0,
    // and the length is not to blame.
    const over = countIn(words, 'code_points') - longestPost!.max;
    return over > 0 ? `Post text is too long by ${over}.` : 'This text has a character LinkedIn can’t store.';
  }
  // Length is looked at first, then hashtags, then mentions, and only the first cause found is
  // told.
  const over = countIn(words) - longestCaption!.max;
  if (over > 0) return `Caption is too long by ${over}. Emoji count as more than one.`;
  // Counts signs, not whole tags: "#a #b" splits into three pieces and gives 2, and so does "##".
  const count = (sign: string) => words.split(sign).length - 1;
  if (count('#') > hashtags!.max) return `Use at most ${hashtags!.max} hashtags.`;
  if (count('@') > mentions!.max) return `Mention at most ${mentions!.max} accounts.`;
  return 'This text has a character Instagram can’t store.';
}
