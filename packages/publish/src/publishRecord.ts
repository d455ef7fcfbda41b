import { publishPlatforms, type PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';
import type { PublishForm } from '@vantora/studio-contracts/publish/publishFields.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { projectFile } from '@vantora/sharing/records/projectFile.ts';
import { withShareLock } from '@vantora/sharing/records/shareLock.ts';
import { z } from 'zod';

const perPlatform = <Schema extends z.ZodType>(schema: Schema) =>
  z.partialRecord(z.enum(publishPlatforms), schema).catch({});

/** What a project keeps of its posts. It is set aside when the project comes from elsewhere. */
const record = z.object({
  /** Whose uploads these are: of others nothing is known here. */
  owner: z.string().nullable().default(null),
  spaceId: z.string().nullable().default(null),
  /** Films that are at the service, by fingerprint, size and time of the export. */
  versions: z.record(z.string(), z.string()).catch({}).default({}),
  lastJobs: perPlatform(
    z.object({
      jobId: z.string(),
      videoId: z.string(),
      startedAt: z.string(),
      /** Its end was counted. */
      reported: z.boolean().optional(),
    }),
  ).default({}),
  lastForms: perPlatform(z.custom<PublishForm>((form) => typeof form === 'object' && form !== null)).default({}),
  /** Posts that were being ordered when the answer stayed out: they may be out. */
  unanswered: perPlatform(
    z.object({ videoId: z.string(), at: z.string(), scheduledAt: z.string().optional() }),
  ).default({}),
  /** The service's ids of the posts that were ordered from here, the newest last. */
  heard: z.array(z.string()).catch([]).default([]),
});
export type PublishRecord = z.infer<typeof record>;

const file = projectFile('publish.json', record);

export const readPublishRecord = async (project: Folder): Promise<PublishRecord> =>
  (await file.read(project)) ?? record.parse({});

/** Beside others that change it, also in other copies of the app. */
export const changePublishRecord = (project: Folder, change: (now: PublishRecord) => PublishRecord): Promise<void> =>
  withShareLock(project, 'publish', async () => file.write(project, change(await readPublishRecord(project))));

export const keepForPlatform = <Kept>(
  all: Partial<Record<PublishPlatform, Kept>>,
  platform: PublishPlatform,
  one: Kept | undefined,
): Partial<Record<PublishPlatform, Kept>> => {
  const { [platform]: _before, ...others } = all;
  return one === undefined ? (others as typeof all) : { ...all, [platform]: one };
};
