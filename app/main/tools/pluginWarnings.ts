import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';

const warning = z.object({
  plugin: z.string().regex(/^[a-z][\w.-]{0,63}$/i),
  message: z.string().refine((text) => text.trim() !== '' && Buffer.byteLength(text) <= 24_000),
});

/** One agent may start a thousand times with the same fault. */
const pauseMs = 10 * 60_000;

/** Notes that something an agent runs has warned. Its words stay here: they may hold anything. */
export function createPluginWarnings(now = Date.now) {
  const told = new Map<string, number>();
  return (given: { plugin: unknown; message: unknown; job?: string }): boolean => {
    const read = warning.safeParse(given);
    if (!read.success) return false;
    const { plugin } = read.data;
    if (now() - (told.get(plugin) ?? -Infinity) < pauseMs || told.size > 100) return true;
    told.set(plugin, now());
    noteError(new Error('Plugin warned'), 'pluginWarning', { plugin, ...(given.job && { job: given.job }) });
    return true;
  };
}

export type PluginWarnings = ReturnType<typeof createPluginWarnings>;
