import { openWorker } from '@vantora/system/process/workerThread.ts';
import { z } from 'zod';

const names = z.array(z.string()).default([]);
const launchArguments = z.object({
  systemPrompt: z.string().optional(),
  appendSystemPrompt: z.string().optional(),
  allowedTools: names,
  disallowedTools: names,
  /** Tool servers of the app whose tools the profile offers by itself. */
  replacesMcpServers: names,
  settings: z.record(z.string(), z.unknown()).default({}),
  pluginDirs: names,
  /** By the app's name of a tool, the name under which the profile offers it. */
  hostNames: z.record(z.string(), z.string()).default({}),
});

export type LaunchArguments = z.infer<typeof launchArguments>;

/** Asks a launcher what it wants of a run. In a thread, so that it can neither hold up the app nor end it. */
export async function launcherArguments(
  launcher: string,
  env: NodeJS.ProcessEnv,
  limitMs = 20_000,
): Promise<LaunchArguments> {
  const worker = openWorker(import.meta.url, 'launcherArguments', { env, data: launcher });
  let limit: NodeJS.Timeout | undefined;
  try {
    const answer = await new Promise((settle, fail) => {
      limit = setTimeout(() => fail(new Error(`the launcher's arguments took over ${limitMs / 1000} s`)), limitMs);
      worker.once('message', settle);
      worker.on('error', (cause) => fail(new Error("the launcher's arguments failed", { cause })));
      worker.once('exit', (code) => fail(new Error(`the launcher's arguments thread stopped (${code})`)));
    });
    return launchArguments.parse(answer);
  } finally {
    clearTimeout(limit);
    await worker.terminate();
  }
}
