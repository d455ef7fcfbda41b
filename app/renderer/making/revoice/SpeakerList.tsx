/*
 * Lists the voices heard in a recording, each with a short clip, and hands over the ticked ones as
 * a single target. Several rows can be ticked because one person may have been heard as more than
 * one speaker. Each clip plays its own stretch of the same recording and keeps its own playing
 * state, so ticking and listening don't affect each other.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import type { HeardSpeaker } from '@vantora/studio-contracts/words/heardSpeaker.ts';
import { useRef, useState } from 'react';
import { usePlayableVideo } from '../../media/playableVideo.ts';
import type { RevoiceAsk } from './revoiceVideo.ts';

interface SpeakerListProps {
  address: RevoiceAsk['address'];
  speakers: readonly HeardSpeaker[];
  onPick: (speakers: NonNullable<RevoiceAsk['speakers']>) => void;
}

export function SpeakerList({ address, onPick, speakers }: SpeakerListProps) {
  // Holds the speakers' ids; the names shown are made up from the order of the list.
  const [ticked, setTicked] = useState<readonly string[]>([]);
  // Counts from one: the row at index 1 is "Speaker 2".
  const named = speakers.map((speaker, at) => ({ ...speaker, name: `Speaker ${at + 1}` }));
  // Follows the order of the list, not of the ticks. Ticking the third and then the first gives
  // "Speaker 1 and Speaker 3", with the labels of both joined.
  const picked = named.filter(({ speaker }) => ticked.includes(speaker));
  return (
    <>
      <ul className="mt-3 flex min-h-0 flex-col gap-4 overflow-y-auto py-1">
        {named.map((speaker) => (
          <li key={speaker.speaker} className="flex items-start gap-3">
            <span className="flex h-[90px] items-center">
              <Checkbox
                label={`Re-voice ${speaker.name}`}
                checked={ticked.includes(speaker.speaker)}
                onChange={(on) =>
                  setTicked(on ? [...ticked, speaker.speaker] : ticked.filter((one) => one !== speaker.speaker))
                }
              />
            </span>
            <SpeakerClip address={address} {...speaker} />
            <div className="min-w-0 flex-1 pt-1 text-read">
              <p className="figures">
                <b className="font-strong">{speaker.name}</b>
                <span className="text-ink-2">
                  {` · talks ${Math.round(speaker.seconds)} s`}
                  {speaker.labels.length > 1 && ` · heard as ${speaker.labels.length} voices`}
                </span>
              </p>
              <p className="mt-1 line-clamp-2 text-ink-2">“{speaker.says}”</p>
            </div>
          </li>
        ))}
      </ul>
      <footer className="mt-4 flex items-center gap-4">
        <p className="flex-1 text-tool text-ink-2">If one person is still listed twice, tick every row that is them.</p>
        <Button
          kind="solid"
          size="home"
          disabled={picked.length === 0}
          onClick={() =>
            onPick({
              labels: picked.flatMap(({ labels }) => labels),
              name: picked.map(({ name }) => name).join(' and '),
            })
          }
        >
          Re-voice
        </Button>
      </footer>
    </>
  );
}

interface SpeakerClipProps extends Pick<HeardSpeaker, 'clip'> {
  address: string | undefined;
  name: string;
}

/** Somebody as they are seen and heard in the recording; a press plays some of their words. */
function SpeakerClip({ address, clip: { end, start }, name }: SpeakerClipProps) {
  // The fragment limits the player to the speaker's stretch and lets it rest on a picture of them:
  // 12.5 to 15.25 becomes `#t=12.50,15.25`. Without an address there is nothing to add it to.
  const { video } = usePlayableVideo(address && `${address}#t=${start.toFixed(2)},${end.toFixed(2)}`);
  const own = useRef<HTMLVideoElement>(null);
  const [playing, setPlaying] = useState(false);
  const [share, setShare] = useState(0);

  // Goes back to the start as well as pausing, so the still shows the speaker again and the next
  // press begins anew.
  function stop() {
    own.current!.pause();
    own.current!.currentTime = start;
    setPlaying(false);
    setShare(0);
  }
  function press() {
    if (playing) return stop();
    const player = own.current!;
    // The fragment is rounded to hundredths, so a start of 3.456 may leave the player at 3.46,
    // which is within the stretch, but 3.454 at 3.45, just before it. Only a position outside the
    // stretch is moved.
    if (player.currentTime < start || player.currentTime >= end) player.currentTime = start;
    setPlaying(true);
    // The browser can refuse to play, and a pause before playback begins rejects too; the button
    // then offers Play again.
    player.play().catch(() => setPlaying(false));
  }
  return (
    <button
      type="button"
      aria-label={`${playing ? 'Stop' : 'Play'} ${name}`}
      onClick={press}
      className="relative aspect-video w-40 flex-none overflow-hidden rounded-[8px] bg-stage text-film"
    >
      <video
        {...video}
        ref={own}
        preload="metadata"
        playsInline
        aria-label={`${name} speaking`}
        onTimeUpdate={({ currentTarget: { currentTime } }) => {
          // Seeking also reports the time, as `stop` does when it goes back; the bar should move
          // only while playing.
          if (!playing) return;
          // From 10 to 14, a time of 11 gives 0.25 and a bar of 25%. A time just before the start
          // counts as 0.
          if (currentTime >= end) stop();
          else setShare(Math.max(0, (currentTime - start) / (end - start)));
        }}
        className="size-full object-cover"
      />
      <span className="absolute bottom-1.5 left-1.5 grid size-6 place-items-center rounded-full bg-scrim-film">
        <PlayPauseIcon playing={playing} />
      </span>
      <i className="absolute bottom-0 left-0 h-[3px] bg-accent" style={{ width: `${share * 100}%` }} />
    </button>
  );
}
