/*
 * Gives each speaker a caption style and a colour apart from the episode's, and sums up in a
 * sentence who has one. Speakers are numbered by seat, and the same number is the key into the
 * status's colours and styles. A choice goes through `act` to the desktop bridge, and its answer
 * to `keepAnswer`; the controls are off while one is under way. The sample in each row is worked
 * out from the speaker's choices, laid over the episode's captions.
 */
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Swatches } from '@vantora/kit/colour/Swatches.tsx';
import {
  isSpeakerColor,
  speakerCaptionColors,
  speakerCaptionStyles,
  speakerColorIn,
} from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { track } from '../../frame/reports.ts';
import { keepAnswer, type DoneStatus } from '../podcastStore.ts';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { Face } from '../who/Face.tsx';
import { seatCount } from '../who/cameraPicks.ts';
import { coloursIn, episodeCaptions, useCaptionLooks } from './captionLooks.ts';
import { CaptionSample } from './CaptionSample.tsx';

/** For the choice that a speaker has none of their own: controls know texts alone. */
const EPISODES = 'own';

/**
 * Needs at least one letter: 'blue' becomes 'Blue', but an empty text would throw.
 */
const titled = (name: string) => name[0]!.toUpperCase() + name.slice(1);

/**
 * The seat counts from 0, while the name made up for a speaker without one counts from 1.
 */
interface Speaker {
  seat: number;
  name: string;
}

/** Everybody who is heard, those off camera after the others. */
function speakersOf(status: DoneStatus): Speaker[] {
  const { people = [], voices } = status;
  const onCamera = seatCount(status);
  // The count of seats decides the length and not the list of people, so a seat without a name
  // still gets its place. Voices off camera go on counting: with two on camera the first of them
  // has seat 2. A blank name at seat 1 becomes 'Speaker 2'.
  const names = [...Array.from({ length: onCamera }, (_, seat) => people[seat]), ...(voices?.offCamera ?? [])];
  return names.map((name, seat) => ({ seat, name: name?.trim() || `Speaker ${seat + 1}` }));
}

/** Who does not have the episode's captions. */
export function captionsSummary(status: DoneStatus): string {
  const { captionColors = {}, captionStyles = {} } = status;
  // A colour or a style is enough to count. Nobody gives 'All alike', two or more give their
  // number, and a single speaker is named.
  const own = speakersOf(status).filter(({ seat }) => captionColors[seat] || captionStyles[seat]);
  const [first, ...more] = own;
  if (!first) return 'All alike';
  if (more.length > 0) return `${own.length} have their own`;
  // With both a style and a colour, the style is the one that is told.
  return captionStyles[first.seat]
    ? `${first.name} in their own style`
    : `${first.name} in ${captionColors[first.seat]}`;
}

/** Words can tell who says them by their colour, or by a look of their own. */
export function SpeakerCaptions({ project, status }: { project: Folder; status: DoneStatus }) {
  const { captionColors = {}, captionStyles = {} } = status;
  const { act, busy, problem } = useAct();
  const looks = useCaptionLooks();
  const episodes = episodeCaptions(status.captionPick);
  // The empty list makes this count once per opening, and not at every render.
  useEffect(() => track('podcast_ui:caption_by_speaker'), []);
  // `EPISODES` is a value for the controls alone; the bridge gets null in its place for that seat.
  const toNull = (value: string) => (value === EPISODES ? null : value);
  return (
    <div data-podcast-captions>
      <ul>
        {speakersOf(status).map(({ name, seat }) => {
          const style = captionStyles[seat] ?? EPISODES;
          const colour = captionColors[seat] ?? EPISODES;
          // A speaker's style that is the same as the episode's does not count as their own here,
          // so the sample keeps the colours picked for the episode.
          const isOwn = style !== EPISODES && style !== episodes.style;
          const look = looks.find(({ id }) => id === (isOwn ? style : episodes.style));
          // A speaker colour is a name, and its shade depends on the look it is shown in. A value
          // that is no such name, as for a speaker without a colour, gives undefined.
          const inLook = (name: string) => (isSpeakerColor(name) ? speakerColorIn(look?.id ?? '', name) : undefined);
          const highlight = inLook(colour);
          // The episode's colours were picked over the episode's look, so they are left out when
          // the speaker has another one. This is what the sample shows without a speaker colour,
          // and its highlight fills the 'Own' swatch.
          const plain = coloursIn(look, isOwn ? {} : episodes);
          return (
            <li key={seat} data-podcast-speaker={seat} className="pt-1 pb-3">
              <div className="flex items-center gap-2">
                <Face project={project} seat={seat} name={name} size={24} />
                <b className="min-w-0 flex-1 truncate font-strong">{name}</b>
                <Select
                  bare
                  label={`${name}'s caption style`}
                  value={style}
                  disabled={busy !== null}
                  options={[
                    { value: EPISODES, label: 'Episode’s' },
                    ...Object.entries(speakerCaptionStyles).map(([value, label]) => ({ value, label })),
                  ]}
                  onChange={(value) =>
                    void act(
                      'style',
                      async () =>
                        await keepAnswer(project, desktop.podcast.captionStyles(project, { [seat]: toNull(value) })),
                    )
                  }
                />
              </div>
              <p className="my-1.5 grid h-11 place-items-center rounded-control bg-[#4a453f]">
                <CaptionSample {...(highlight === undefined ? plain : coloursIn(look, { highlight }))} />
              </p>
              <fieldset disabled={busy !== null} className="min-w-0 pl-[3px] disabled:opacity-60">
                <Swatches
                  label={`${name}'s caption color`}
                  value={colour}
                  options={[
                    { value: EPISODES, label: 'Own', color: plain.highlight },
                    ...Object.keys(speakerCaptionColors).map((value) => ({
                      ...{ value, label: titled(value) },
                      color: inLook(value)!,
                    })),
                  ]}
                  onChange={(value) =>
                    busy === null &&
                    void act(
                      'colour',
                      async () =>
                        await keepAnswer(project, desktop.podcast.captionColors(project, { [seat]: toNull(value) })),
                    )
                  }
                />
              </fieldset>
            </li>
          );
        })}
      </ul>
      <Problem>{problem}</Problem>
    </div>
  );
}
