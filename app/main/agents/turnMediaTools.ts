import { installMediaTools, mediaPython } from '@vantora/tools/packs/mediaTools.ts';
import { findTool } from '@vantora/ffmpeg/findTool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readPackList } from '@vantora/system/packs/packList.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Host } from '../host.ts';

/** The programs with which the app itself reads and converts media, as far as this computer has them. */
export function mediaPrograms(): Record<string, string> {
  const found = (['ffmpeg', 'ffprobe'] as const).flatMap((name) => {
    try {
      return [[name, findTool(name)] as const];
    } catch (failure) {
      if (failure instanceof Refusal) return [];
      throw failure;
    }
  });
  return Object.fromEntries(found);
}

/** What an agent can work on media with. The Python tools are installed at their first use, where the app brings them. */
export async function turnMediaTools(
  { data, resources }: Pick<Host['paths'], 'data' | 'resources'>,
  { signal, tell }: { signal: AbortSignal; tell: (notice: string) => void },
): Promise<Record<string, string>> {
  const source = join(resources, 'vna-media');
  if (!existsSync(source)) return mediaPrograms();
  const releases = (await readPackList({ ...process.env, VANTORA_RESOURCES: resources }))?.uv;
  const say = (stage: string) => tell(`Setting up the media tools: ${stage}…`);
  await installMediaTools(data, { name: 'Working on this media', source, releases, say, signal });
  return { ...mediaPrograms(), python: mediaPython(data) };
}
