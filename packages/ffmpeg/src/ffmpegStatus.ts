import { runFile } from '@vantora/system/process/runFile.ts';

import { findTool, type Tool } from './findTool.ts';

let asked: Promise<{ ok: boolean }> | undefined;

/** Whether both programs run. A good answer is kept; after a bad one they are asked again. */
export function ffmpegStatus(): Promise<{ ok: boolean }> {
  const runs = async (tool: Tool) => runFile(findTool(tool), ['-version'], { timeoutMs: 20_000 });
  const check: typeof asked = (asked ??= Promise.all([runs('ffmpeg'), runs('ffprobe')]).then(
    () => ({ ok: true }),
    () => {
      if (asked === check) asked = undefined;
      return { ok: false };
    },
  ));
  return check;
}

export function forgetFfmpegStatus(): void {
  asked = undefined;
}
