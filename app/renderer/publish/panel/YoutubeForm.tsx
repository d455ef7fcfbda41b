/*
 * Collects what YouTube needs for a video. The values live in the publish store: each field shows
 * state.youtube and sends its change through edit, which comes back as new props. On each render
 * checkFields judges the whole form, but its errors are held back until the person has tried to
 * publish. The time is judged apart by scheduleProblem, which disables the foot at once. Just the
 * tag being typed is kept locally, in Tags.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { TextLink } from '@vantora/kit/controls/TextLink.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { checkFields, countIn, limitsOf } from '@vantora/studio-contracts/publish/publishFields.ts';
import { useState } from 'react';
import { platformWords } from '../platforms.data.ts';
import { formOf } from '../publishState.ts';
import { editYoutube } from '../publishStore.ts';
import { CoverRow } from './CoverRow.tsx';
import { Counted } from './Counted.tsx';
import { DraftButton } from './DraftButton.tsx';
import { FormFoot } from './FormFoot.tsx';
import type { ScreenProps } from './screenProps.ts';
import { ScheduleRow, scheduleProblem } from './ScheduleRow.tsx';

/**
 * The assertions further down rely on YouTube having both limits. The two are counted differently:
 * the title in code points, the description in UTF-8 bytes, so an é takes 1 of the title's limit
 * but 2 of the description's.
 */
const { description: longestText, title: longestTitle } = limitsOf('youtube');
/**
 * The keys are the values stored in form.visibility, and their order here is the order in the
 * menu.
 */
const visibilities = {
  public: { label: 'Public', hint: 'Everyone can find and watch it.' },
  unlisted: { label: 'Unlisted', hint: 'Only who has the link can watch it.' },
  private: { label: 'Private', hint: 'Only you, and whom you invite on YouTube.' },
};
/**
 * Keyed by the error codes of checkFields. A code without an entry marks none of these fields,
 * though the foot still says that something needs fixing.
 */
const problems: Record<string, string> = {
  invalid_title: 'Give the video a title of up to 100 letters, without < and >.',
  invalid_description: 'Shorten the description, and leave out < and >.',
  invalid_tags: 'Take some tags away: together they are too long.',
};

export function YoutubeForm({ project, state }: ScreenProps) {
  // The features in the status decide which rows show, with opposite defaults: the cover row shows
  // until the service says no, the schedule row waits until it says yes.
  const { attempted, status, timeRefused, youtube: form } = state;
  // Takes just the fields that change, so each control can report its own without knowing the rest
  // of the form.
  const edit = (fields: Partial<typeof form>) => editYoutube(project.path, fields);
  // Checks what formOf makes of the state, not the raw fields.
  const checked = checkFields('youtube', formOf(state));
  // One code comes back at a time, so at most one of title, description and tags is marked. With a
  // bad title and too many tags, the second may show up once the first is put right.
  const code = attempted && 'error_code' in checked ? checked.error_code : undefined;
  // Shared by the schedule row and the foot's disabled check, so both judge the time alike. No end
  // of the connection is given for YouTube, so no cutoff date can be named.
  const place = { platform: 'youtube', until: undefined } as const;
  // A full day blocks just a post that is to go out now. As soon as a time is set, scheduledAt is
  // no longer null and the foot is free again.
  const isFull = status?.quota_full === true && form.scheduledAt === null;
  // Null means not answered yet, which is different from No. The question starts without a choice
  // and turns into an alert after the first try.
  const asksKids = attempted && form.madeForKids === null;
  return (
    <>
      <Counted label="Title" count={countIn(form.title.trim(), 'code_points')} limit={longestTitle!.max}>
        <Field
          aria-label="Title"
          value={form.title}
          error={code === 'invalid_title' && problems[code]}
          onChange={({ target }) => edit({ title: target.value })}
        />
      </Counted>
      <Counted
        label="Description"
        count={countIn(form.description, 'utf8_bytes')}
        limit={longestText!.max}
        isQuiet
        beside={<DraftButton path={project.path} />}
      >
        <TextArea
          aria-label="Description"
          value={form.description}
          error={code === 'invalid_description' && problems[code]}
          onChange={({ target }) => edit({ description: target.value })}
        />
        {state.hasChapters && (
          <p className="mt-1 flex items-center gap-1.5 text-ink-2">
            <Icon name="check" size={13} />
            Chapters added from this project. YouTube shows them on the timeline.
          </p>
        )}
      </Counted>
      <Tags
        tags={form.tags}
        error={code === 'invalid_tags' ? problems[code] : undefined}
        onChange={(tags) => edit({ tags })}
      />
      {(status?.features?.covers ?? true) && (
        <CoverRow
          project={project}
          seconds={status?.seconds}
          value={form.coverAt}
          onChange={(coverAt) => edit({ coverAt })}
        />
      )}
      <div>
        <span className="flex items-center justify-between">
          Who can see it
          <Select
            bare
            label="Who can see it"
            value={form.visibility}
            options={Object.entries(visibilities).map(([value, { label }]) => ({
              value: value as keyof typeof visibilities,
              label,
            }))}
            onChange={(visibility) => edit({ visibility })}
          />
        </span>
        <p className="text-micro text-ink-3">{visibilities[form.visibility].hint}</p>
      </div>
      {status?.features?.schedule && (
        <ScheduleRow
          {...place}
          value={form.scheduledAt}
          refused={timeRefused}
          onChange={(scheduledAt) => edit({ scheduledAt })}
        />
      )}
      <div>
        <span className="flex items-center justify-between gap-2">
          <span id="made-for-kids">Is this video made for kids?</span>
          <Segmented
            label="Is this video made for kids?"
            value={form.madeForKids === null ? undefined : form.madeForKids ? 'yes' : 'no'}
            options={[
              { value: 'yes', label: 'Yes' },
              { value: 'no', label: 'No' },
            ]}
            onChange={(answer) => edit({ madeForKids: answer === 'yes' })}
          />
        </span>
        <p className={`text-micro ${asksKids ? 'text-failed' : 'text-ink-3'}`} role={asksKids ? 'alert' : undefined}>
          {asksKids ? 'Choose one. YouTube needs to know.' : 'YouTube requires this.'}{' '}
          <TextLink href="https://support.google.com/youtube/answer/9528076">What counts as made for kids</TextLink>
        </p>
      </div>
      <FormFoot
        path={project.path}
        state={state}
        alert={attempted && 'error_code' in checked ? 'Fix what is marked to publish.' : undefined}
        blocked={isFull ? platformWords.youtube.dayFull : undefined}
        disabled={scheduleProblem(form.scheduledAt, place) !== undefined}
      />
    </>
  );
}

/**
 * Edits the list without owning it: each change hands the parent a whole new array. Removal goes
 * by the tag's text, which is also the key in the list.
 */
function Tags({
  error,
  onChange,
  tags,
}: {
  tags: string[];
  error: string | undefined;
  onChange: (tags: string[]) => void;
}) {
  // What is being typed becomes a tag on Enter, on a comma or when the field loses focus, so a
  // half-finished tag is not lost when the person moves on to publish.
  const [text, setText] = useState('');
  // Splits at commas, so a pasted list becomes several tags. With ['sea'] present, the text
  // "#boats, sea," splits into 'boats', 'sea' and an empty piece; 'sea' is there already and the
  // empty one is dropped, which leaves ['sea', 'boats'].
  function add() {
    const added = text.split(',').map((tag) => tag.trim().replace(/^#+/, ''));
    onChange([...tags, ...added.filter((tag) => tag && !tags.includes(tag))]);
    // Emptied at once, so the blur that follows an Enter finds nothing to add a second time.
    setText('');
  }
  return (
    <div className="flex flex-col gap-1.5">
      {tags.length > 0 && (
        <ul aria-label="Tags" className="flex flex-wrap gap-1.5">
          {tags.map((tag) => (
            <li key={tag} className="flex h-tool items-center rounded-control bg-chosen pl-2">
              <span className="max-w-40 truncate">{tag}</span>
              <IconButton
                size="mini"
                label={`Remove tag ${tag}`}
                onClick={() => onChange(tags.filter((one) => one !== tag))}
              >
                <Icon name="close" size={11} />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
      <Field
        aria-label="Add a tag"
        placeholder="Add a tag"
        value={text}
        error={error}
        onChange={({ target }) => setText(target.value)}
        onBlur={add}
        onKeyDown={(event) => {
          // While an input method is composing, Enter confirms the characters and must not end the
          // tag.
          if ((event.key !== 'Enter' && event.key !== ',') || event.nativeEvent.isComposing) return;
          // Keeps the comma out of the field that is about to be emptied, and Enter from its
          // default action.
          event.preventDefault();
          add();
        }}
      />
    </div>
  );
}
