import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { Fragment } from 'react';
import { useChatPlace } from './ReplyContext.ts';
import { usePlayer } from '../../studio/FilmContext.ts';
import { readPillToken, tokenPattern } from '../references/promptReference.ts';
import { abilityLabel } from '../tools/abilityLabel.ts';
import { linkOf } from './linkChips.ts';
import { pillFace } from './pillFace.ts';
import { pillLook, pillPictureLook } from './pills.ts';
import { gapWords, promptGaps } from './promptGaps.ts';

/** A prompt as it was sent: its pills, its moments to press, and a note in the place of long emptiness. */
export function PromptText({ text }: { text: string }) {
  return promptGaps(text).map((piece, place) =>
    'text' in piece ? (
      <PromptWords key={place} text={piece.text} moments />
    ) : (
      <span
        key={place}
        data-prompt-gap
        className="my-1 flex items-center gap-2 text-micro whitespace-nowrap text-ink-3 *:flex-1 *:border-t *:border-dashed *:border-line-control"
      >
        <i />
        {gapWords(piece)}
        <i />
      </span>
    ),
  );
}

/** "0:04" and "1:12.5", but no time of day and no proportion. */
const momentPattern = /(?<![\d:.])(0?\d:[0-5]\d(?:\.\d{1,3})?)(?![:.]?\d|\s?[ap]m\b)/i;

const addressPattern = /(https?:\/\/\S+)/i;

/** Words with their pills. Inside a button there are no `moments`, which are buttons themselves. */
export function PromptWords({ moments = false, text }: { text: string; moments?: boolean }) {
  const place = useChatPlace();
  const parts = text
    .split(tokenPattern)
    .flatMap((part, at) => (moments && at % 2 === 0 ? part.split(addressPattern) : part));
  return parts.map((part, at) => {
    const link = moments && linkOf(part);
    if (link) {
      return (
        <span key={at} title={link.url} data-sent-link-pill={link.url} className={pillLook}>
          {link.site !== 'youtube' && <Icon name={link.site} size={12} className="flex-none self-center" />}
          <span className="truncate">{link.label}</span>
        </span>
      );
    }
    const reference = readPillToken(part);
    if (!reference) {
      return (
        <Fragment key={at}>
          {(moments ? part.split(momentPattern) : [part]).map((words, index) =>
            index % 2 === 1 ? <Moment key={index} words={words} onSeek={place.onSeek} /> : words,
          )}
        </Fragment>
      );
    }
    const { lead, name, picture, title } = pillFace(reference, place);
    // A line that is cut off at its end would lose a pill whole.
    if (!moments)
      return (
        <span key={at} className="rounded-[5px] bg-chosen px-1 py-px font-medium">
          {name}
        </span>
      );
    return (
      <span key={at} title={title} data-sent-pill={reference.t} className={pillLook}>
        {picture && <img alt="" src={picture} className={pillPictureLook} />}
        {lead && <span className="font-normal text-ink-2">{lead}</span>}
        <span className="truncate">{reference.t === 'ability' ? abilityLabel(reference) : name}</span>
      </span>
    );
  });
}

/** A film may have been longer when this was written, or be about to be: up to here a time is always one of the film. */
const SURELY: Seconds = 60;

function Moment({ onSeek, words }: { words: string; onSeek: (time: Seconds) => void }) {
  const seconds = words.split(':').reduce((sum, unit) => sum * 60 + Number(unit), 0);
  const isInFilm = usePlayer(({ duration }) => seconds <= Math.max(SURELY, duration));
  return isInFilm ? <TimeChip seconds={seconds} onSeek={onSeek} /> : words;
}
