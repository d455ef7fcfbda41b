import type { EngineId } from './engineFacts.data.ts';
import type { RunOptions } from './commandLines/runOptions.ts';

/** Files and variables by which an engine learns of the app's tools when its command line has no place for them. */
export async function engineFiles(
  _engine: EngineId,
  _project: string,
  _options: RunOptions,
  _env: NodeJS.ProcessEnv,
): Promise<NodeJS.ProcessEnv> {
  return {};
}
