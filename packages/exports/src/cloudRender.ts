import { readFailure } from '@vantora/studio-contracts/exports/toolLines.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { dirname, join } from 'node:path';
import type { RenderJob, RenderParts } from './renderJob.ts';
import type { RenderOrder } from './renderOrder.ts';
import { cloudRenderArgs } from './renderArguments.ts';
import { refuseNoFilm } from './refuseNoFilm.ts';
import { runTool } from './runTool.ts';
import { saveFailure } from './saveFailure.ts';

const signInFirst = 'Cloud export uses your Zentrik sign-in. Sign in to Zentrik, or export on this computer.';

/** Has the film rendered in the cloud, or collects it where that has begun before. Answers how to let go of it there. */
export async function renderInCloud(outputPath: string, film: string, job: RenderJob, parts: RenderParts) {
  const { keptClouds, placeFile } = parts;
  const { signal } = job.stop;
  const { dir } = job.options.project;
  const folder = job.exportFolder!;
  // Nothing is paid for that could not be saved.
  await placeFile('probe', '', join(folder, `.vantora-export-probe-${job.id}`), signal).catch((failure: unknown) => {
    throw saveFailure(failure, { folder });
  });
  const { collects, replacesPending } = job;
  const { assetId, key } = await keptClouds.begin(orderOf(job), film, collects?.key ?? job.id, { replacesPending });
  let isOver = false;
  try {
    const access = await parts.cloudAccess(key, () => (job.isOrdered = true));
    if (!access) throw new Refusal(signInFirst);
    job.log.secrets.push(access.token);
    job.step = 'cli';
    const args = cloudRenderArgs({ ...job.options, jobId: job.id, outputPath }, key, assetId);
    // What the person agreed to leave out would otherwise count as missing.
    if (await parts.isReceived(dir)) args.push('--received');
    const env = { VANTORA_CLOUD_URL: access.address, VANTORA_CLOUD_TOKEN: access.token };
    const end = await runTool(job, { args, env, folder: dirname(outputPath) }, parts).finally(access.release);
    const failure = readFailure(end.errors);
    // A tool that had to be killed has not stopped the render there.
    const isStoppedThere = !failure && signal.aborted && job.isOrdered === true && end.signal !== 'SIGKILL';
    isOver = failure?.code === 'cloud_failed' || (isStoppedThere && job.stoppedBy !== 'quit');
    // The person has to know of a render that goes on there.
    if (!failure) signal.throwIfAborted();
    const isFetched =
      end.code !== 0 && !isOver && !signal.aborted && (await parts.fetchCloudFilm(key, outputPath, signal));
    if (!isFetched) await refuseNoFilm(outputPath, job, end);
  } catch (failure) {
    const { renderId, sends = [] } = (await keptClouds.find(key).catch(() => undefined)) ?? {};
    job.log.renderId = renderId;
    if (isOver || sends.length === 0) await keptClouds.forget(key);
    keptClouds.release(key);
    throw failure;
  }
  const noted = (failure: unknown) => noteError(failure, 'keptClouds');
  return {
    saved: (savedAs: string) => keptClouds.update(key, { savedAs }).catch(noted),
    over: () => keptClouds.forget(key).catch(noted),
    release: () => keptClouds.release(key),
  };
}

const orderOf = ({ film, label, name, options, settings, size }: RenderJob): RenderOrder => ({
  ...{ film, label, name, options, settings, size },
  cloud: true,
});
