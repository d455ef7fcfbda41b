import { scrubbedMessage } from '@vantora/runs/usage/scrubbed.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';

const warning = z.object({
  plugin: z.string().regex(/^[a-z][\w.-]{0,63}$/i),
  message: z.string().refine((text) => text.trim() !== '' && Buffer.byteLength(text) <= 24_000),
});

const kinds: [where: string, words: RegExp][] = [
  ['timeout', /timed? ?out/i],
  ['network', /ECONN|ENOTFOUND|fetch failed/i],
  ['file', /ENOENT|EACCES|EPERM|ENOSPC/],
  ['parse', /JSON|parse/i],
];
/** One agent may start a thousand times with the same fault. */
const pauseMs = 10 * 60_000;
const mostKinds = 100;

/** Notes that something an agent runs has warned. Its words may hold anything: they go along only where that is allowed. */
export function createPluginWarnings(mayTellWords: () => boolean) {
  const told = new Map<string, number>();
  return (given: { plugin: unknown; message: unknown; job?: string }): boolean => {
    const read = warning.safeParse(given).data;
    if (!read) return false;
    const plugin = read.plugin.toLowerCase();
    const where = kinds.find(([, words]) => words.test(read.message))?.[0] ?? 'other';
    for (const [key, at] of told) if (Date.now() - at > pauseMs) told.delete(key);
    if (told.has(`${plugin}:${where}`) || told.size >= mostKinds) return true;
    told.set(`${plugin}:${where}`, Date.now());
    const text = mayTellWords() ? scrubbedMessage(read.message) : undefined;
    noteError(new Error('Plugin warned'), 'pluginWarning', {
      plugin_warning: { plugin, where, job_id: given.job, text },
    });
    return true;
  };
}

export type PluginWarnings = ReturnType<typeof createPluginWarnings>;
