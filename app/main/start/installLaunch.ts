/*
 * Records that a run has begun, learns from the record how the run before ended, and answers the
 * `launch:` calls from that. The marker is awaited first, since the quit steps, the sweep and the
 * crash answer all read it. Two other states feed the answers: a list in memory of damaged
 * records, filled by a report listener, and `graphics.json`, which lasts from launch to launch.
 * Checks that can wait run once the window has opened.
 */
import type { launchBridge } from '@vantora/studio-contracts/bridge/areas/launch.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { damagedRecord } from '@vantora/system/files/keptRecord.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { hearReports, type ReportRecord } from '@vantora/system/reports/record.ts';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Host } from '../host.ts';
import { openingSplashOf } from '../shell/openingSplash.ts';
import { launchCheck } from './launchCheck.ts';
import { openLaunches } from './openLaunches.ts';
import { markRun, sweepHalfWritten } from './runMarker.ts';
import { settleOnSystem } from './settleOnSystem.ts';

/** What this launch opens, and what it has to tell of the one before. */
export async function installLaunch(host: Host): Promise<void> {
  const { cleanup, emit, handlers, log, mainWindow, paths, quit, shell } = host;
  const report = (failure: unknown) => noteError(failure, 'launch');
  const run = await markRun(join(paths.data, 'running.json'));
  quit.onMark(run.noteQuit);
  quit.step('shell', 'run marker', run.end);
  if (run.before) sweepHalfWritten(paths.data).catch(report);
  if (run.before?.quitMark) log(`[start] the quit before this launch was cut off after "${run.before.quitMark}"`);

  /** Told once, until it has worked again in between. */
  async function lostGraphics(): Promise<boolean> {
    const file = join(paths.data, 'graphics.json');
    const off = /^(disabled|unavailable)/.test((await shell.windows.graphics()).gpu_compositing ?? '');
    const before = await readJsonOr(file, { off: false }).catch(() => undefined);
    // With `{ off: true }` saved and graphics still off, nothing is told again. Once they work, `{
    // off: false }` is written, so a later loss counts as new. A failed read left `before`
    // undefined, which equals neither state, so the file is written afresh.
    if (isDeepStrictEqual(before, { off })) return false;
    await writeJson(file, { off });
    return off;
  }

  // The person had asked for an end that was cut off.
  const hasCrashed = () => run.before !== undefined && !run.before.quitMark;
  host.joints.provide('hasCrashed', hasCrashed);

  // `launch:mended` takes the messages out with `splice(0)`, so each is handed over once and the
  // next call gets only newer ones.
  const mended: string[] = [];
  const noteMended = (record: ReportRecord) => {
    if (record.kind !== 'error' || record.place !== damagedRecord) return;
    mended.push((record.error as Error).message);
    emit('launch:mendedChanged', null);
  };
  cleanup.add(hearReports(noteMended));

  host.joints.hear('launch', openLaunches(host));
  handlers.add({
    'launch:opening': openingSplashOf(host).current,
    'launch:mended': () => mended.splice(0),
    'launch:notices': async () => ({
      closedUnexpectedly: hasCrashed(),
      graphicsOff: await lostGraphics(),
      runtimeMissing: false,
    }),
  } satisfies Handlers<typeof launchBridge>);

  async function checkParts() {
    const { picturesOf } = await import('../pictures/pictureService.ts');
    return launchCheck({
      engine: () =>
        picturesOf(host)
          .engine.request('launchCheck', {})
          .then(() => 'answered'),
      // An undefined result here is what `launchCheck` words as 'not in this build'.
      driver: () => host.joints.ask('computerUse')?.ensureDriver(),
    });
  }

  async function afterOpening() {
    if (process.env.VANTORA_LAUNCH_CHECK === '1') log(await checkParts());
    if (paths.packaged) await settleOnSystem(host, process.env);
  }
  // Not awaited, so installing ends without waiting for the window.
  mainWindow.opened.then(afterOpening).catch(report);
}
