/*
 * Turns a planned start of Claude Code into one that goes through the launcher. withModProfile
 * first checks that a profile applies, then puts the run's record into the environment, asks the
 * launcher for its arguments with that environment, and lets mergeProfileArgs join them with the
 * planned ones. Up to that point a missing piece or a failed launcher gives back the plain start,
 * but a conflict found in the merge throws. The merge helpers build new arrays, so the planned
 * arguments are never altered.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';

import type { Launch } from '../launch/launch.ts';
import { type Fields, fieldsOf, parseObject } from '../parsers/parser.ts';
import type { SpawnPlan } from '../processes/spawnPlan.ts';
import { type LaunchArguments, launcherArguments } from './launcherArguments.ts';
import { recordVariable, runRecord } from './runRecord.ts';

/** The app's agent package: its launcher runs the app's own agent, and Claude Code with a profile of the maker's. */
export interface Harness {
  /** Makes the package ready. Nothing: this build has none. */
  launcher: (signal: AbortSignal) => Promise<string | undefined>;
  profileOn: () => boolean;
  quorOffered: () => boolean;
  /** Where the app's own agent keeps its conversations. */
  quorHome?: Folder;
  /** The app's command, as a program and its arguments. */
  vantora: readonly string[];
  /** A copy of a plugin folder whose texts call the tools as the launcher does. */
  renamed?: (plugin: Folder, hostNames: Record<string, string>) => Promise<Folder>;
}

export type HarnessStart = Pick<SpawnPlan, 'program' | 'args' | 'env' | 'input' | 'harness'>;

/** Claude Code through the launcher. Whatever of that is missing, it runs as it always does. */
export async function withModProfile(
  plain: HarnessStart,
  launch: Launch,
  harness: Harness | undefined,
): Promise<HarnessStart> {
  const { options, signal } = launch;
  // The program is looked up only once the profile is on and the run is not onboarding. What is
  // found here stands after `--`, for the launcher to run.
  const claude = harness?.profileOn() && options.mode !== 'onboarding' && findProgram(plain.program, plain.env);
  if (!harness || !claude) return plain;
  const record = runRecord(launch, harness.vantora);
  const env = { ...plain.env, [recordVariable]: JSON.stringify(record) };
  let launcher: string | undefined;
  let profile: LaunchArguments;
  try {
    launcher = await harness.launcher(signal);
    if (!launcher) return plain;
    profile = await launcherArguments(launcher, env);
  } catch (failure) {
    // An abort lands here too. It has to end the start, not fall back to a plain run, so it is
    // rethrown before the warning.
    signal.throwIfAborted();
    console.warn("[mods] the profile's arguments did not come; running without the Mod:", failure);
    return plain;
  }
  // Only a value right after `--plugin-dir` is swapped for its renamed copy, and it stays as it is
  // when no copy comes. The merge follows later, so folders that the profile adds itself are not
  // renamed.
  const rename = async (arg: string, place: number) =>
    (plain.args[place - 1] === '--plugin-dir' && (await harness.renamed?.(arg, profile.hostNames))) || arg;
  const args = mergeProfileArgs(await Promise.all(plain.args.map(rename)), profile);
  const abilities = (options.abilities ?? []).map((ability) => `--ability=${ability}`);
  return {
    ...plain,
    program: process.execPath,
    args: [launcher, 'run', ...abilities, '--', claude, ...args],
    env,
    harness: { features: record.features, tools: Object.values(profile.hostNames) },
  };
}

/** Gives an option the value that `change` makes of its own; without one the option goes. */
function changed(args: string[], option: string, change: (value: string | undefined) => string | undefined): string[] {
  // Only the first exact match counts. With a change to `b`, `-p --x a` becomes `-p --x b`. An
  // absent option is appended at the end, where there is nothing to remove, and an empty string
  // counts as no value.
  const place = args.indexOf(option);
  const value = change(place < 0 ? undefined : args[place + 1]);
  return args.toSpliced(place < 0 ? args.length : place, 2, ...(value ? [option, value] : []));
}

export function mergeProfileArgs(given: string[], profile: LaunchArguments): string[] {
  const { allowedTools, appendSystemPrompt, disallowedTools, pluginDirs, replacesMcpServers, settings, systemPrompt } =
    profile;
  if (systemPrompt && given.some((arg) => /^--system-prompt(?:-file)?(?:=|$)/.test(arg))) {
    throw new Error("a harness run's --system-prompt is the profile's, and the app already set one");
  }
  // The app's own value comes first and empty parts are skipped: `Bash` with `Read` and `Edit`
  // gives `Bash,Read,Edit`. If nothing is left, the empty result makes `changed` drop the option.
  const joined =
    (by: string, ...more: (string | undefined)[]) =>
    (own?: string) =>
      [own, ...more].filter(Boolean).join(by);
  let args = systemPrompt ? [...given, '--system-prompt', systemPrompt] : given;
  args = changed(args, '--append-system-prompt', joined('\n\n', appendSystemPrompt));
  args = changed(args, '--allowedTools', joined(',', ...allowedTools));
  args = changed(args, '--disallowedTools', joined(',', ...disallowedTools));
  // Runs after the allowed tools are joined, so the filter sees those of the profile as well.
  if (replacesMcpServers.length) args = dropReplacedMcp(args, replacesMcpServers);
  if (Object.keys(settings).length)
    args = changed(args, '--settings', (own) => mergedSettings(parseObject(own ?? ''), settings));
  return [...args, ...pluginDirs.flatMap((folder) => ['--plugin-dir', folder])];
}

function dropReplacedMcp(args: string[], replaced: readonly string[]): string[] {
  const withoutServers = changed(args, '--mcp-config', (text = '') => {
    const config = parseObject(text);
    const left = Object.entries(fieldsOf(config?.mcpServers) ?? {}).filter(([name]) => !replaced.includes(name));
    return left.length ? JSON.stringify({ ...config, mcpServers: Object.fromEntries(left) }) : undefined;
  });
  // The added `__` lets a bare server name match like its tools do: with `media` replaced,
  // `mcp__media` and `mcp__media__cut` go, while `mcp__media2__cut` stays.
  const isReplaced = (tool: string) => replaced.some((name) => `${tool}__`.startsWith(`mcp__${name}__`));
  return changed(withoutServers, '--allowedTools', (tools) =>
    tools
      ?.split(',')
      .filter((tool) => !isReplaced(tool))
      .join(','),
  );
}

function mergedSettings(own: Fields = {}, profile: Fields): string {
  const merged = Object.entries(profile).map(([key, value]) => {
    if (!Object.hasOwn(own, key)) return [key, value];
    // Merges one level deep, and the profile wins: own `{A: 1, B: 1}` with `{B: 2}` gives `{A: 1,
    // B: 2}`. Other values under a shared key throw, even when they are equal.
    if (fieldsOf(own[key]) && fieldsOf(value)) return [key, { ...fieldsOf(own[key]), ...fieldsOf(value) }];
    throw new Error(`a harness run's ${key} setting is the profile's, and the app already set it`);
  });
  return JSON.stringify({ ...own, ...Object.fromEntries(merged) });
}
