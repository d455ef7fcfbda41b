/*
 * Finds the stretches of a film in which a recording is heard, going down through the scenes that
 * the film's page shows. Each page gives its clips in its own seconds. On the way back up, every
 * scene's clips are trimmed to the place that shows it and moved to the time of the page above, so
 * that the outermost call answers in seconds of the film.
 */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import type { WordClip } from '@vantora/studio-contracts/words/wordSpans.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import { clipSpeed, readSpeed } from '../lanes/rateLane.ts';
import { scenePathOf } from '../references/projectPaths.ts';
import { timedElementsOf } from '../timing/timedElements.ts';
import type { FilmTexts } from '../words/openFilm.ts';
import { familyOf, recordingsOf } from '../words/playingClips.ts';

/** With all that it can say of itself. */
type HeardClip = Required<Omit<WordClip, 'speed' | 'family'>> & Pick<WordClip, 'speed' | 'family'>;

/** Where the film, scenes and all, lets one hear a recording: in seconds of the film. What was silenced is not heard. */
export function recordingClips({ html, files }: FilmTexts, recording: ProjectPath): HeardClip[] {
  // `above` holds the scenes on the way down to this page, not all that were seen: a scene shown
  // twice side by side gives its clips twice, while one that contains itself ends there.
  const clipsIn = (path: ProjectPath, text: string, above: readonly string[]): HeardClip[] =>
    timedElementsOf(parseComposition(text)).flatMap((timed) => {
      const { element, start, duration, mediaStart, playbackRate } = timed;
      // Stands before the descent, so a hidden or empty host also silences whatever its scene
      // plays.
      if (duration === null || duration <= 0 || !isHeard(element)) return [];
      if (recordingsOf(element, path).includes(recording))
        return [
          {
            start,
            duration,
            playbackStart: mediaStart,
            playbackRate,
            speed: clipSpeed(readSpeed(element.getAttribute(ATTRIBUTE.automation)) ?? playbackRate),
            family: /^recorder-/.exec(familyOf(element))?.input,
          },
        ];
      const scene = scenePathOf(element.getAttribute(ATTRIBUTE.compositionSrc) ?? '', path, (file) =>
        Object.hasOwn(files, file),
      );
      if (scene === null || !Object.hasOwn(files, scene) || above.includes(scene)) return [];
      return clipsIn(scene, files[scene]!, [...above, scene]).flatMap((clip) =>
        shownIn({ start, duration, mediaStart }, clip),
      );
    });
  return clipsIn(FILM_PAGE, html, []);
}

/** A scene is seen for as long as its place in the film is, and may begin in its middle. */
function shownIn(place: { start: Seconds; duration: Seconds; mediaStart: Seconds }, clip: HeardClip): HeardClip[] {
  // A clip from 2 to 8 s, in a place at 10 s that shows 4 s of the scene from its second 3, is
  // heard from 3 to 7 s there: 4 s long, 1 s skipped, and at 10 s of the page above.
  const from = Math.max(clip.start, place.mediaStart);
  const duration = Math.min(clip.start + clip.duration, place.mediaStart + place.duration) - from;
  if (duration <= 0) return [];
  const skipped = from - clip.start;
  const shown = { ...clip, start: place.start + from - place.mediaStart, duration };
  const { playbackRate, playbackStart, speed } = clip;
  // At an even rate the skipped seconds times the rate are what the recording has moved on: 1 s at
  // double rate is 2 s.
  if (!speed || skipped === 0) return [{ ...shown, playbackStart: playbackStart + skipped * playbackRate }];
  // With a changing speed, only the curve can tell how much of the recording the skipped part used
  // up.
  const passed = speed.sourceAfter(skipped);
  return [
    {
      ...shown,
      playbackStart: playbackStart + passed,
      speed: {
        // Both ways are counted anew from the trimmed start, so 0 s gives 0 s of the source. At a
        // steady double speed with 3 s skipped, 6 s have passed, and source second 4 is reached
        // after 5 - 3 = 2 s.
        sourceAfter: (seconds) => speed.sourceAfter(seconds + skipped) - passed,
        secondsTo: (source) => speed.secondsTo(source + passed) - skipped,
      },
    },
  ];
}

/**
 * The mere presence of an attribute counts, whatever its value.
 */
const isHeard = (element: HtmlElement) =>
  !element.hasAttribute(ATTRIBUTE.hidden) &&
  !element.hasAttribute(WORD_ATTRIBUTES.fix) &&
  !element.hasAttribute(WORD_ATTRIBUTES.roomTone);
