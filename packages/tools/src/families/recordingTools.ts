/*
 * Lets an agent watch a stretch of a project video or have it measured. For watching, the path is
 * held inside the project, the facts of the file set the bounds, ffmpeg takes one still after
 * another, and the stills become a strip next to a text with the words of the same stretch.
 * Measuring passes the checked path and the options on to checkVideo. Both tools count in seconds
 * of the file, so times learned from one can be used in the other.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { checkVideo, videoChecks } from '@vantora/footage/evidence/checkVideo.ts';
import { showSeconds } from '@vantora/runs/prompt/numbers.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { ProjectMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { basename } from 'node:path';
import { z } from 'zod';
import { makeStrip } from '../preview/filmStrip.ts';
import { type ToolFamily, tool } from '../tool.ts';

interface RecordingParts {
  factsOf: ProjectMediaFacts['factsOf'];
  /** What is known of what is said; nothing where nobody has written it down. */
  saidIn: (project: Folder, file: ProjectPath) => Promise<readonly (Span & { text: string })[] | undefined>;
}

const second = z.number().min(0).describe('Second of the recording');
/** An hour of talk would fill an agent's head; it can ask for a part. */
const mostWords = 1200;
/** Frames are asked for a little before the end, where many files have none. */
const lastFrame: Seconds = 0.1;

/** Watching a recording of the project, with what is said in it. */
export function buildRecordingTools({ factsOf, saidIn }: RecordingParts): ToolFamily {
  return {
    tools: [
      tool({
        name: 'video.read',
        teaches:
          'Watch a video file of the project: frames side by side with their times, and what is said between them. Start with the whole recording to learn what it holds, then ask for the stretch you need, with more frames, before you choose where to cut. Times are those of the recording, as data-media-start takes them.',
        input: {
          file: z.string().min(1).describe('Video file of the project'),
          from: second.optional(),
          to: second.optional(),
          frames: z.int().min(1).max(20).default(12).describe('How many frames'),
        },
        async use({ file, from = 0, to, frames }, { project, signal }) {
          // Resolved before anything is read, so a path that leads out of the project is refused
          // before ffmpeg or the facts see it.
          const path = await insideProject(project, file);
          const facts = await factsOf(project, file);
          // The length of the picture goes before that of the file, since sound may run on after
          // the last frame. A missing or zero length is refused below, as no times can be spread
          // over it.
          const seconds = facts?.video?.seconds ?? facts?.seconds;
          if (!facts?.video || !seconds) throw new Refusal(`${basename(file)} is no video that can be watched.`);
          // A `to` past the end is cut to the end instead of refused. A `from` at or past it is
          // refused: in a 60 s file, 70 fails against an end of 60.
          const end = Math.min(to ?? seconds, seconds);
          if (from >= end) throw new Refusal(`\`from\` must lie before \`to\`, and within ${showSeconds(seconds)}.`);
          const step = (end - from) / frames;
          const pictures = [];
          for (let number = 0; number < frames; number++) {
            // Each frame comes from the middle of its share. From 15 to 45 with 2 frames the step
            // is 15, which gives 22.5 and 37.5. In a very short stretch at the end the upper limit
            // takes over, so several frames may show the same moment.
            const at = Math.min(from + step * (number + 0.5), Math.max(0, seconds - lastFrame));
            // One JPEG goes to stdout. It is at most 740 pixels wide and never enlarged; -2 keeps
            // the proportions with an even height.
            const picture = ['-frames:v', '1', '-vf', "scale='min(740,iw)':-2", '-f', 'mjpeg', 'pipe:1'];
            const { output } = await runFfmpeg([...fileInput(path, '-ss', String(at)), '-an', ...picture], { signal });
            // ffmpeg can finish without writing a picture. Such a moment is left out and the
            // others still count; only when none is left does the call refuse.
            if (output.length > 0) pictures.push({ label: showSeconds(at), picture: output });
          }
          if (pictures.length === 0) throw new Refusal(`${basename(file)} shows no picture there.`);
          const { height, width } = facts.video;
          // A file without sound says so here, and its words are then not looked up at all.
          const about = `${file}: ${showSeconds(from)} to ${showSeconds(end)} of ${showSeconds(seconds)}, ${width}x${height}${facts.audio ? '' : ', without sound'}.`;
          return {
            parts: [
              {
                type: 'text',
                text: [about, ...(facts.audio ? [said(await saidIn(project, file), from, end)] : [])].join('\n'),
              },
              await makeStrip(pictures, { width, height }),
            ],
          };
        },
      }),
      tool({
        name: 'video.check',
        teaches:
          'Measure a video file of the project instead of guessing: jumps and flickers in the picture, sound that is early or late, how loud it is, where shots change. Take it for a clip that was made or cut before you place it, and when something in a recording looks or sounds wrong. Seconds are those of the file; at most two minutes at a time.',
        input: {
          file: z.string().min(1).describe('Video file of the project'),
          checks: z.array(z.enum(videoChecks)).min(1).default(['continuity', 'av_offset']),
          start: second.optional(),
          end: second.optional(),
        },
        async use({ file, ...what }, { project, signal }) {
          return checkVideo(await insideProject(project, file), { ...what, signal });
        },
      }),
    ],
  };
}

/**
 * Turns the words of a stretch into lines with their start times. No transcript and a silent
 * stretch are different answers: the first tells the agent what to do, the second is a finding.
 */
function said(words: readonly (Span & { text: string })[] | undefined, from: Seconds, to: Seconds): string {
  if (!words) return 'What is said is not written down yet: voice.transcribeAudio does that.';
  // Words that overlap the stretch count, even if only in part: from 15 on, a word from 14.8 to
  // 15.2 is in, and one that ends at exactly 15 is out.
  const heard = words.filter(({ start, end }) => end > from && start < to);
  if (heard.length === 0) return 'Nothing is said there.';
  const lines: string[] = [];
  // The slice starts at 0, so `at` is also the place in `heard` and `at - 1` is the word before.
  for (const [at, word] of heard.slice(0, mostWords).entries()) {
    const before = heard[at - 1];
    // A new line begins after the end of a sentence or after more than a second of silence. The
    // first word has none before it and so begins a line too, which the append below relies on.
    const begins = !before || /[.!?…]$/.test(before.text) || word.start - before.end > 1;
    if (begins) lines.push(`${showSeconds(word.start)}  ${word.text}`);
    else lines[lines.length - 1] += ` ${word.text}`;
  }
  // Zero or negative where everything fitted. With 1500 words heard it is 300, and the last line
  // tells the agent so.
  const left = heard.length - mostWords;
  return [...lines, ...(left > 0 ? [`… and ${left} more words: ask for a shorter stretch.`] : [])].join('\n');
}
