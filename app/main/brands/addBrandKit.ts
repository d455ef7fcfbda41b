import type { NewJob } from '@vantora/runs/jobTable.ts';
import { REFERENCE_PREFIX } from '@vantora/runs/runFolders.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Host } from '../host.ts';
import { brandsOf } from './brandService.ts';

/** What a request gets of its brand kit: a note for the agent, and the folders with what its owner has written. */
export async function addBrandKit(host: Host, request: Readonly<NewJob>): Promise<Partial<NewJob> | undefined> {
  const { attachments = [], brandKit, inner, kind, projectPath } = request;
  const { contexts, isPicked, kits, text } = await brandsOf(host).noteFor(projectPath, brandKit, attachments);
  if (!text) return undefined;
  if (kits) track('desktop_brand_kit_sent', { via: kind === 'comment' ? 'comment' : 'chat', picked: isPicked });
  const folders = contexts.map((folder) => ({
    ...{ path: REFERENCE_PREFIX + folder, kind: 'kit-context', name: 'Brand context', readOnly: true },
  }));
  return {
    inner: { ...inner, notes: [...(inner?.notes ?? []), text.trim()] },
    ...(folders.length > 0 && { attachments: [...attachments, ...folders] }),
  };
}
