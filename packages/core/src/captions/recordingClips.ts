import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import type { WordClip } from '@vantora/studio-contracts/words/wordSpans.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import { clipSpeed, readSpeed } from '../lanes/rateLane.ts';
import { scenePathOf } from '../references/projectPaths.ts';
import { timedElementsOf } from '../timing/timedElements.ts';
import type { FilmTexts } from '../words/openFilm.ts';
import { recordingsOf } from '../words/playingClips.ts';

/** With all that it can say of itself. */
type HeardClip = Required<Omit<WordClip, 'speed'>> & Pick<WordClip, 'speed'>;

/** Where the film, scenes and all, lets one hear a recording: in seconds of the film. What was silenced is not heard. */
export function recordingClips({ html, files }: FilmTexts, recording: ProjectPath): HeardClip[] {
  const clipsIn = (path: ProjectPath, text: string, above: readonly string[]): HeardClip[] =>
    timedElementsOf(parseComposition(text)).flatMap(({ element, start, duration, mediaStart, playbackRate }) => {
      if (duration === null || duration <= 0 || !isHeard(element)) return [];
      if (recordingsOf(element, path).includes(recording))
        return [
          {
            start,
            duration,
            playbackStart: mediaStart,
            playbackRate,
            speed: clipSpeed(readSpeed(element.getAttribute(ATTRIBUTE.automation)) ?? playbackRate),
          },
        ];
      const scene = scenePathOf(element.getAttribute(ATTRIBUTE.compositionSrc) ?? '', path, (file) =>
        Object.hasOwn(files, file),
      );
      if (scene === null || !Object.hasOwn(files, scene) || above.includes(scene)) return [];
      // A scene is seen for as long as its place in the film is.
      return clipsIn(scene, files[scene]!, [...above, scene]).flatMap((clip) => {
        const shown = Math.min(clip.duration, duration - clip.start);
        return shown > 0 ? [{ ...clip, start: start + clip.start, duration: shown }] : [];
      });
    });
  return clipsIn(FILM_PAGE, html, []);
}

const isHeard = (element: HtmlElement) =>
  !element.hasAttribute(ATTRIBUTE.hidden) &&
  !element.hasAttribute(WORD_ATTRIBUTES.fix) &&
  !element.hasAttribute(WORD_ATTRIBUTES.roomTone);
