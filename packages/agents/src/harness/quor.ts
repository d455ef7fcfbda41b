/*
 * Builds the start of the app's own agent, for which there is no plain run to fall back on, so
 * what is missing ends in a refusal. startCheck comes first and turns the optional parts into
 * values that withQuor can rely on. The run's record then goes into the environment, and the
 * launcher is asked for its tool names with it. Those names are needed before the plugins can be
 * copied and their skills listed.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { type Launch, LaunchRefusal } from '../launch/launch.ts';
import { skillsIn } from '../skills/skillFile.ts';
import { launcherArguments } from './launcherArguments.ts';
import type { Harness, HarnessStart } from './modProfile.ts';
import { recordVariable, runRecord } from './runRecord.ts';

const missingPackage = (launcher: string, cause?: unknown) =>
  new LaunchRefusal(
    'A part of the Vantora agent is missing on this computer. Install Vantora again, or choose another agent.',
    { kind: 'not-installed', missingFile: launcher },
    { cause },
  );

async function startCheck({ options, signal }: Launch, harness: Harness | undefined) {
  const notOffered = "The Vantora agent isn't available on this account yet.";
  // Refusals that need no work come first, before the launcher is asked for, since that call makes
  // the package ready.
  if (!harness?.quorOffered()) throw new Refusal(notOffered);
  if (options.mode === 'onboarding') throw new Refusal('The Vantora agent does not build first films.');
  if (!options.tools?.model) throw new Refusal(notOffered);
  const launcher = await harness.launcher(signal);
  if (!launcher) throw new Refusal("This build of Vantora doesn't include the Vantora agent.");
  if (!existsSync(launcher)) throw missingPackage(launcher, 'the agent package has no launcher');
  if (!harness.quorHome) {
    throw new LaunchRefusal('The Vantora agent has no folder for its chats. Start Vantora again.', {
      kind: 'quor-home-unknown',
    });
  }
  return { ...harness, launcher, llm: options.tools.model };
}

/** The app's own agent: the launcher is the program, and all that it needs stands in the record of its run. */
export async function withQuor(
  plain: HarnessStart,
  launch: Launch,
  harness: Harness | undefined,
): Promise<HarnessStart> {
  const { launcher, llm, quorHome, renamed, vantora } = await startCheck(launch, harness);
  const { pluginDirs = [], system, tools } = launch.options;
  const ofRun = [
    ...Object.keys(tools?.env ?? {}),
    ...Object.keys(plain.env).filter((name) => /^VNA_(?:RUN|SKILLS)_/.test(name)),
  ];
  // A variable that holds the tools' token is listed by its value, whatever its name. The Set
  // below drops names that were found twice.
  const holdsToken = Object.keys(plain.env).filter((name) => tools && plain.env[name] === tools.token);
  const shellEnv = [...new Set(['PATH', 'VANTORA_DESKTOP_PROJECT', ...ofRun, ...holdsToken])];
  const record = { ...runRecord(launch, vantora), shellEnv, llm, skills: [], quorHome, system };
  const env = { ...plain.env, [recordVariable]: JSON.stringify(record) };
  const { hostNames } = await launcherArguments(launcher, env).catch((cause: unknown) => {
    console.warn("[quor] the launcher's arguments did not come:", cause);
    // The folder can have gone since startCheck looked. Then only a new installation helps, while
    // other failures are told as something to try again.
    if (!existsSync(dirname(launcher))) throw missingPackage(launcher, cause);
    throw new Refusal("The Vantora agent couldn't start. Send your message again in a moment.", { cause });
  });
  // Skills are read from the copies, not from the originals, so the `--skill` folders hold the
  // renamed texts. A plugin without a copy is used as it is.
  const copies = await Promise.all(pluginDirs.map(async (plugin) => (await renamed?.(plugin, hostNames)) ?? plugin));
  const skills = (await Promise.all(copies.map((plugin) => skillsIn(join(plugin, 'skills'))))).flat();
  const args = [launcher, 'run', ...skills.map(({ folder }) => `--skill=${folder}`), '--', ...plain.args];
  return {
    program: process.execPath,
    args,
    env,
    input: launch.prompt,
    harness: { features: record.features, tools: [] },
  };
}
