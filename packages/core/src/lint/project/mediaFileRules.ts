/** Videos and sounds as files: whether they are there, long enough, and play in a browser. */
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { type AddressBase, fileOfAddress, folderOf } from '../../references/projectPaths.ts';
import { readMediaStart } from '../../timing/mediaTiming.ts';
import { isAudible } from '../elements.ts';
import type { Rule } from '../rule.ts';
import { seconds } from '../words.ts';
import { findAudibleClips, type AudibleClip } from './audibleClips.ts';
import type { Composition, ProjectMedia, ReadProject } from './readProject.ts';

/**
 * The two video rules start from probedVideos, which turns video elements into files with their
 * media facts, so neither reports anything where the project gives no mediaFacts. The three sound
 * rules need no probing: they work from the file list, the elements and the audible clips. A check
 * receives the whole read project and hands back findings without code or severity, which the rule
 * itself holds.
 */
export const mediaFileRules: Rule<ReadProject>[] = [
  {
    code: 'video_media_start_at_or_past_eof',
    severity: 'warning',
    // An element is the unit here, so two videos that start too late in the same file give two
    // findings, each placed in its own composition.
    async check(project) {
      return (await probedVideos(project)).flatMap(({ element, composition, source, media }) => {
        const start = readMediaStart(element);
        // A start equal to the length is reported too: in a 10 s file, 10 and 12 are flagged and
        // 9.9 passes. An unknown length proves nothing, so it passes as well.
        if (media.seconds === null || start < media.seconds) return [];
        const duration = seconds(media.seconds);
        return {
          ...composition.context.place({
            element,
            message:
              `Video "${source}" starts at ${seconds(start)}s, at or past its ${duration}s playable source duration. The video ` +
              'will hold its final frame for the explicit slot.',
            fixHint: `Trim data-media-start below ${duration}s if this final-frame hold is unintended.`,
          }),
        };
      });
    },
  },
  {
    code: 'hevc_preview_codec',
    severity: 'info',
    // Gives one finding for the whole project, not one per element. Files are listed by bare name
    // and once, so a/clip.mp4 and b/clip.mp4 both appear as a single clip.mp4, and the hint then
    // takes its singular form.
    async check(project) {
      const coded = (await probedVideos(project)).filter(({ media }) => media.videoCodec === 'hevc');
      const names = [...new Set(coded.map(({ path }) => nameOf(path)))];
      if (names.length === 0) return [];
      const fix = 'run vantora doctor and confirm media.autoProxy is not false.';
      return [
        {
          message:
            `Video file(s) use the HEVC/H.265 codec: ${names.join(', ')}. The render pipeline pre-decodes video with FFmpeg and ` +
            "never uses the browser's video decoder, so these render correctly. Live preview/player playback automatically uses a " +
            'cached H.264 proxy when the browser cannot decode HEVC. If playback still fails, verify ffmpeg/ffprobe are ' +
            'installed and auto-proxying is enabled.',
          fixHint:
            names.length === 1
              ? `If "${names[0]}" fails to play in preview, ${fix}`
              : `If these files fail to play in preview, ${fix}`,
        },
      ];
    },
  },
  {
    code: 'audio_file_without_element',
    severity: 'warning',
    // A path without "/" lies at the top of the project; sounds in folders do not count here. One
    // audible element in any composition is enough to end the rule, whichever file it plays.
    *check({ files, compositions }) {
      const sounds = files.filter((path) => !path.includes('/') && kindOf(path) === 'audio');
      const isHeard = compositions.some(({ context }) => context.elements.some(isAudible));
      if (sounds.length === 0 || isHeard) return;
      yield {
        message: `Found audio file(s) in project (${sounds.join(', ')}) but no <audio> element in any composition. The rendered video will be silent.`,
        fixHint:
          `Add an <audio id="my-audio" src="${sounds[0]}" data-start="0" data-duration="__DURATION__" data-track-index="0" ` +
          'data-volume="1"></audio> element inside the composition root. Replace __DURATION__ with the audio length in seconds.',
      };
    },
  },
  {
    code: 'audio_src_not_found',
    severity: 'error',
    // A composition gives at most one finding. It is placed on the first audio element whose file
    // is missing and names all the missing sources once.
    *check({ files, compositions, has }) {
      for (const { path, context } of compositions) {
        const missing = context.elements
          .filter(({ tagName }) => tagName === 'audio')
          .map((element) => ({ element, source: sourceOf(element) }))
          .filter(({ source }) => isMissing(source, { folder: folderOf(path), has }));
        const [first] = missing;
        if (!first) continue;
        const sources = [...new Set(missing.map(({ source }) => source))];
        // Looks for a file of the same name in another place: for a missing sounds/hit.mp3 it can
        // offer assets/hit.mp3. The search covers the first source alone, which is why the hint
        // uses it only when a single distinct source is missing.
        const twin = files.find((file) => kindOf(file) === 'audio' && nameOf(file) === nameOf(first.source));
        yield {
          ...context.place({
            element: first.element,
            message: `<audio> element references file(s) not found in the project: ${sources.join(', ')}. The rendered video will be silent.`,
            fixHint:
              sources.length > 1
                ? 'Add the missing files to the project directory, or update the src attributes to point to existing files.'
                : twin
                  ? `A file of that name exists at "${twin}". Change the src attribute to that path.`
                  : `Add the file "${sources[0]}" to the project directory, or update the src attribute to point to an existing file.`,
          }),
        };
      }
    },
  },
  {
    code: 'duplicate_audio_track',
    severity: 'warning',
    // Findings come in pairs: three clips that all sound together on one track give three
    // findings, one for each pair.
    *check(project) {
      for (const [first, second] of overlapping(findAudibleClips(project))) {
        const times = ({ src, start, end }: AudibleClip) => `${src} at ${seconds(start)}-${seconds(end)}s`;
        yield {
          message:
            `Audible clips overlap on Studio track ${first.trackIndex}: ${times(first)} and ${times(second)}. Both play at once ` +
            'whatever their track (the render mixes every audible clip; data-track-index only picks the Studio lane), and ' +
            'Studio draws them over each other in that lane.',
          fixHint:
            'If both should sound (a whoosh into a hit), give one its own data-track-index; the mix does not change. If one is ' +
            'a leftover duplicate, remove it or move it so the windows do not overlap.',
        };
      }
    },
  },
];

/** Nothing is played from outside of the project either. */
function isMissing(source: string, from: AddressBase): boolean {
  // Where the address leads to a project file, its presence decides. Otherwise just a path that
  // climbs out counts as missing, such as ../hit.mp3 or ./../hit.mp3. A web address does not match
  // the pattern, nor does a path with "{" in it.
  const file = fileOfAddress(source, from);
  return file ? !file.isThere : /^(?:\.\/)?\.\.\/[^{]*$/.test(source.trim());
}

/**
 * One video element joined with the facts of its file. The source is the address as written, for
 * messages; the path is the project file that it resolved to, for probing.
 */
interface ProbedVideo {
  element: HtmlElement;
  composition: Composition;
  source: string;
  path: string;
  media: ProjectMedia;
}

/**
 * Works in three steps: collect the video elements whose file is there, probe the files, then join
 * the facts back to the elements. Videos with a missing file drop out in the first step and are
 * not reported from here.
 */
async function probedVideos({ compositions, has, mediaFacts }: ReadProject): Promise<ProbedVideo[]> {
  if (!mediaFacts) return [];
  const videos = compositions.flatMap((composition) =>
    composition.context.elements
      .filter(({ tagName }) => tagName === 'video')
      .flatMap((element) => {
        const source = sourceOf(element);
        const asset = fileOfAddress(source, { folder: folderOf(composition.path), has });
        return asset?.isThere ? [{ element, composition, source, path: asset.path }] : [];
      }),
  );
  // The map holds promises, one for each distinct path, so a file shown by five elements is probed
  // once and all probes are under way before the first is awaited. Its keys come from the same
  // list that is read below, so the lookup cannot miss.
  const facts = new Map([...new Set(videos.map(({ path }) => path))].map((path) => [path, mediaFacts(path)]));
  const probed = await Promise.all(videos.map(async (video) => ({ ...video, media: await facts.get(video.path)! })));
  // Null facts mean that the file is no media file. Dropping them here lets the rules read media
  // without a check of their own.
  return probed.filter((video): video is ProbedVideo => video.media !== null);
}

/**
 * The element's own src wins, even when it is empty, because ?? passes over null and undefined
 * alone. Without that attribute the first nested source element is asked, and the result is an
 * empty string if that has no src either.
 */
function sourceOf(element: HtmlElement): string {
  return element.getAttribute('src') ?? element.querySelector('source')?.getAttribute('src') ?? '';
}

/**
 * Without a "/" lastIndexOf gives -1, so the slice starts at 0 and the whole path is the name.
 */
const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/** Clips that only touch, give or take rounding, do not overlap. */
const TOUCH_SECONDS = 0.001;

/**
 * Yields every overlapping pair on the same track, the earlier start first. With clips at 0-5, 3-8
 * and 5-6 it yields the first with the second and the second with the third; the first and the
 * third only touch at 5.
 */
function* overlapping(clips: readonly AudibleClip[]): Generator<[AudibleClip, AudibleClip]> {
  const running = new Map<number, AudibleClip[]>();
  for (const second of clips.toSorted((a, b) => a.start - b.start)) {
    // Sorting by start makes it right to forget clips for good: one that has ended before this
    // start has also ended before all later ones. The list must be filtered before the new clip
    // joins it, or the clip would be paired with itself.
    const before = (running.get(second.trackIndex) ?? []).filter(({ end }) => end > second.start + TOUCH_SECONDS);
    for (const first of before) yield [first, second];
    running.set(second.trackIndex, [...before, second]);
  }
}
