import { terminalLines } from '@vantora/core/text/terminalText.ts';
import type { RenderEvent, RenderEventCode } from '@vantora/studio-contracts/exports/toolLines.ts';

const words: Record<RenderEventCode, string> = {
  open_project: 'Opening the project',
  start_browser: 'Starting the browser',
  load_film: 'Loading the film',
  mix_sound: 'Mixing the sound',
  extract_video: 'Reading the videos',
  capture: 'Drawing',
  encode: 'Finishing the video',
  assemble: 'Done',
  pack: 'Getting the project ready',
  upload: 'Uploading',
  cloud_render: 'Rendering in the cloud',
  download: 'Downloading',
};

const EVERY_MS = 250;
/** Where lines stay, as in a log: enough to show that it goes on. */
const LINE_EVERY_MS = 10_000;

/** One calm line for people; for programs one event a line. */
export function createProgress(forPrograms: boolean) {
  const isScreen = process.stderr.isTTY;
  let toldAt = 0;
  let shownAt = 0;
  let stage: RenderEventCode | undefined;
  let line = '';
  const show = (text: string) => {
    if (isScreen) process.stderr.write(`\r${text.padEnd(line.length)}`);
    else process.stderr.write(`${text}\n`);
    line = text;
    shownAt = performance.now();
  };

  return {
    tell(event: RenderEvent) {
      const { code, done, total } = event;
      // The sound is mixed while pictures are drawn, and is no stage of its own then.
      if (!forPrograms && code === 'mix_sound' && done !== undefined) return;
      // People have been warned of it already.
      if (!forPrograms && event.note) return;
      const isNew = code !== stage;
      const isLast = done !== undefined && done === total;
      if (!isNew && !isLast && !event.note && performance.now() - toldAt < EVERY_MS) return;
      toldAt = performance.now();
      stage = code;
      if (forPrograms) process.stdout.write(`${JSON.stringify(event)}\n`);
      else if (isScreen && code === 'capture')
        show(`${words[code]} ${Math.floor((done! / total!) * 100)} %  ${done}/${total}`);
      else if (isNew && code !== 'assemble') show(words[code]);
      else if (!isScreen && code === 'capture' && performance.now() - shownAt > LINE_EVERY_MS)
        show(`${words[code]} ${done}/${total}`);
    },
    warn(sentence: string) {
      if (isScreen && line) process.stderr.write('\n');
      line = '';
      process.stderr.write(`${terminalLines(sentence)}\n`);
    },
    end(text: string) {
      if (forPrograms) return;
      show(text);
      if (isScreen) process.stderr.write('\n');
    },
  };
}
