import { runFile } from '@vantora/system/process/runFile.ts';
import { findTool } from './findTool.ts';

/** Which licence holds depends on how a copy was built: it says so itself. */
export async function ffmpegLicence(): Promise<string> {
  const program = findTool('ffmpeg');
  const ask = async (what: string) => (await runFile(program, [what], { timeoutMs: 20_000 })).stdout.trim();
  const [licence, version] = [await ask('-L'), await ask('-version')];
  return `${licence}\n\n${version}`;
}
