import { createSharedThumbnails } from '@vantora/projects/pictures/sharedThumbnails.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { Host } from '../host.ts';

const stampOf = async (project: Folder) =>
  (await unlessMissing(stat(join(project, '.vantora', 'review.json'))))?.mtimeMs.toString() ?? null;

/** Its folder may take the new name as well, and is on its way then. */
const settlesMs = 3000;

/** On Home a project without a poster of its own shows the picture of its review page, which bears the project's name. */
export function installReviewPictures(host: Host): void {
  const { cleanup, emit, joints, server } = host;
  let service: string | undefined;
  /** The code for it is read when a project has such a page. */
  const reviewOf = async (project: Folder) => {
    const [{ sharingOf }, { readReviewRecord }] = await Promise.all([
      import('./sharingService.ts'),
      import('@vantora/sharing/records/reviewRecord.ts'),
    ]);
    const sharing = sharingOf(host);
    const record = await readReviewRecord(project);
    if (!record?.projectId || record.removed) return undefined;
    const review = await sharing.client.project(record.projectId);
    service = sharing.service();
    return review;
  };
  const identity = () => joints.ask('account')?.payer();
  const pictures = createSharedThumbnails({ identity, reviewOf, service: () => service, stampOf }, () =>
    emit('projects:changed', null),
  );
  joints.hear('projectList', async (list: RecentProject[]) => pictures.list(list));
  let naming: NodeJS.Timeout | undefined;
  joints.hear('projectNamed', () => {
    if (!joints.ask('account')) return;
    clearTimeout(naming);
    const match = () => import('./sharingService.ts').then(({ sharingOf }) => sharingOf(host).startMatching());
    naming = setTimeout(() => void match(), settlesMs).unref();
  });
  cleanup.add(() => clearTimeout(naming));
  server.slot('posters', (routes) => {
    routes.get('/posters/reviews/:key', async (context) => {
      const [, data] = (await pictures.image(context.req.param('key')))?.split(',') ?? [];
      if (!data) return context.notFound();
      return context.body(new Uint8Array(Buffer.from(data, 'base64')), 200, { 'content-type': 'image/jpeg' });
    });
  });
}
