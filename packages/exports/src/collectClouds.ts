import type { Payer } from '@vantora/account/paying/payer.ts';
import { type JobAnswer, readJob } from '@vantora/making/followJob.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { download } from '@vantora/system/http/download.ts';
import { stat } from 'node:fs/promises';
import { listMeta, recordMeta } from './exportMeta.ts';
import type { KeptCloud, KeptClouds } from './keptClouds.ts';
import type { RenderOrder } from './renderOrder.ts';

interface CollectorParts {
  keptClouds: KeptClouds;
  /** Nothing while nobody could have paid. */
  payer: () => Payer | undefined;
  start: (order: RenderOrder) => unknown;
}

const route = paidRoutes.cloudRender.path;
const largestFilm = 50e9;
/** A request whose sender is gone can still arrive for so long. */
const onItsWayMs = 10 * 60_000;

/** As whoever has paid for it. */
async function readRender(payer: Payer, { renderId, sends }: KeptCloud): Promise<JobAnswer> {
  const { by, key } = sends.at(-1)!;
  return readJob(payer, renderId ? { route, id: renderId, by } : { route: `${route}/by-key`, id: key, by });
}

/** Films that were rendered in the cloud while the app was closed, or whose answer was lost. */
export function createCloudCollector({ keptClouds, payer, start }: CollectorParts) {
  let looking: Promise<void> | undefined;

  async function look(paying: Payer, one: KeptCloud): Promise<void> {
    const { film, key, mark, order, project, renderId = key, savedAs, sends } = one;
    const stays = (why: string) => console.warn(`[render] cloud resume: render ${renderId} is still kept: ${why}`);
    if (sends.length === 0) return keptClouds.forget(key);
    if ((await folderIdentity(project).catch(() => undefined)) !== mark) return stays('its project isn’t where it was');
    if (savedAs && (await stat(savedAs).catch(() => undefined))) {
      // The app was closed between the saving and its last note.
      const { label, settings } = order;
      const meta = { status: 'complete' as const, exportedTo: savedAs, folder: project, folderMark: mark, cloud: true };
      if (!(await listMeta(project)).some(({ record }) => record.exportedTo === savedAs))
        await recordMeta(project, key, { ...meta, fingerprint: film, label, settings });
      return keptClouds.forget(key);
    }
    const answer = await readRender(paying, one);
    if (answer === 'silent') return stays('Zentrik couldn’t be asked for its status');
    if (answer === 'elsewhere') return stays('another payer sent it');
    if (answer === 'gone' && Date.now() - sends.at(-1)!.at < onItsWayMs) return stays('it may not have arrived yet');
    // It never arrived, or ended without a film: there is nothing to collect, and nothing in the way of another.
    if (answer === 'gone' || answer.data.status === 'failed' || answer.data.status === 'cancelled')
      return keptClouds.forget(key);
    keptClouds.hold(key);
    start({ ...order, collects: { key, film } });
  }

  return {
    /** Goes on with all that is kept, in the line of exports. */
    collect: (): Promise<void> =>
      (looking ??= (async () => {
        const paying = payer();
        for (const one of paying ? await keptClouds.all() : [])
          if (!keptClouds.isLive(one.key)) await look(paying!, one);
      })().finally(() => (looking = undefined))),

    /** Saves the film of a render that is complete. False: it is not. */
    async fetchFilm(key: string, file: string, signal: AbortSignal): Promise<boolean> {
      const [one, paying] = [await keptClouds.find(key), payer()];
      const answer = one?.sends.length && paying ? await readRender(paying, one) : undefined;
      const address = typeof answer === 'object' && answer.data.status === 'completed' && answer.data.video_url;
      if (typeof address !== 'string') return false;
      return download(address, file, { maxBytes: largestFilm, signal }).then(
        () => true,
        () => false,
      );
    },
  };
}

export type CloudCollector = ReturnType<typeof createCloudCollector>;
