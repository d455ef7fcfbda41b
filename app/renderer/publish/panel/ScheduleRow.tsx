/*
 * Lets the person post now or at a chosen time, and words what is wrong with that time. The value
 * belongs to the parent form; the row reports changes through onChange and keeps just the
 * suggested slot itself. scheduleProblem is exported so that a form can judge the same value by
 * the same rules, for instance to disable its button. For YouTube, choosing Later also asks the
 * desktop side for the next free slot and offers it as a shortcut.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { checkSchedule } from '@vantora/studio-contracts/publish/publishFields.ts';
import { isPublishFailure, type PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { useEffect, useState } from 'react';
import { platformWords } from '../platforms.data.ts';
import { instantOf, localText } from '../publishState.ts';

interface ScheduleProps {
  platform: PublishPlatform;
  /**
   * Null means post now. A text is local time without a zone, as a datetime-local input gives it,
   * such as 2026-12-30T10:00.
   */
  value: string | null;
  onChange: (value: string | null) => void;
  /** When the connection to the platform runs out. */
  until: string | undefined;
  /** The service has refused this time. */
  refused: string | null;
}

/**
 * Choosing Later without a time starts one hour from now. Going back to Now sets null, so the
 * chosen time is forgotten.
 */
const hourMs = 3_600_000;
/**
 * The search for a free slot starts three minutes from now.
 */
const nextSlotAfterMs = 180_000;

/** Why a film cannot be posted at this time; nothing when it can. */
export function scheduleProblem(
  value: string | null,
  { platform, until }: Pick<ScheduleProps, 'platform' | 'until'>,
  now = Date.now(),
): string | undefined {
  if (value === null) return undefined;
  const at = instantOf(value);
  // instantOf finds no instant in two cases. An empty or broken text does not parse at all; a time
  // such as 02:30 in the night the clocks go forward does parse, but that local time does not
  // exist.
  if (at === undefined)
    return Number.isNaN(Date.parse(value)) ? 'Choose a date and a time.' : 'The clocks skip this time. Choose another.';
  // checkSchedule answers with an error_code just when the time is refused, so the presence of
  // that key is the test.
  const checked = checkSchedule(at, now, until);
  return 'error_code' in checked ? timeWords(checked.error_code, platform, until) : undefined;
}

/**
 * Serves both the check made here and a refusal sent by the service. A code it does not know, or
 * 'connection_expires' without a date to name, ends in the general last sentence.
 */
function timeWords(code: string, platform: PublishPlatform, until: string | undefined): string {
  const { name } = platformWords[platform];
  if (code === 'schedule_too_soon') return 'Choose a time at least 5 minutes from now.';
  if (code === 'schedule_too_far') return 'Choose a time within the next 6 months.';
  if (code === 'connection_expires' && until !== undefined) {
    const cutoff = new Date(until).toLocaleDateString(undefined, { dateStyle: 'medium' });
    return `${name} has to be connected again by ${cutoff}. Choose a time before that.`;
  }
  return `${name} takes no post at this time. Choose another.`;
}

/** Now, or when the person likes. */
export function ScheduleRow({ onChange, platform, refused, until, value }: ScheduleProps) {
  const [slot, setSlot] = useState<string>();
  const isLater = value !== null;
  // Depends on isLater and not on the value, so typing another time does not ask for a slot again.
  useEffect(() => {
    if (!isLater || platform !== 'youtube') return;
    let isGone = false;
    const after = new Date(Date.now() + nextSlotAfterMs).toISOString();
    desktop.publish.nextSlot(after).then(
      (answer) => {
        // No answer, a failure and an unreadable date all come out falsy here, and then no slot is
        // offered. A failed call ends just as quietly, since the slot is a mere extra.
        const at = answer && !isPublishFailure(answer) && Date.parse(answer.scheduled_at);
        if (!isGone && at) setSlot(localText(new Date(at)));
      },
      () => undefined,
    );
    // An answer that comes after the switch to Now, or after the row is gone, is ignored. Clearing
    // the slot keeps an old suggestion from showing when Later is chosen again.
    return () => {
      isGone = true;
      setSlot(undefined);
    };
  }, [isLater, platform]);
  // The check made here goes first; the service's refusal is shown when that check finds nothing
  // wrong.
  const problem = scheduleProblem(value, { platform, until }) ?? (refused && timeWords(refused, platform, until));
  return (
    <div className="flex flex-col gap-1.5">
      <span className="flex items-center justify-between">
        When
        <Select
          bare
          label="When"
          value={isLater ? 'later' : 'now'}
          options={[
            { value: 'now', label: 'Now' },
            { value: 'later', label: 'Later' },
          ]}
          onChange={(when) => onChange(when === 'now' ? null : (value ?? localText(new Date(Date.now() + hourMs))))}
        />
      </span>
      {isLater && (
        <Field
          type="datetime-local"
          aria-label="Date and time to post"
          value={value}
          error={problem}
          onChange={({ target }) => onChange(target.value)}
        />
      )}
      {isLater && slot !== undefined && slot !== value && (
        <TextButton className="self-start" onClick={() => onChange(slot)}>
          Next free slot:{' '}
          {new Date(slot).toLocaleString(undefined, { weekday: 'short', hour: 'numeric', minute: '2-digit' })}
        </TextButton>
      )}
    </div>
  );
}
