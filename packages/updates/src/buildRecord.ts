import { CHANNEL, type ReleaseFeed } from '@vantora/studio-contracts/channel.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';

const buildRecord = z.object({
  /** "b" and its number. */
  label: z.string().min(1),
  /** The commit that it was made from. */
  sha: z.string().min(1),
  /** The system's package manager has installed it. */
  deb: z.boolean().optional(),
  /** For builds that try the updating itself, before a release. */
  smokeFeed: z
    .object({
      folder: z.url({ protocol: /^https?$/ }),
      mirror: z.url({ protocol: /^https?$/ }).optional(),
      keys: z.array(z.string()).min(1),
      downloads: z.url({ protocol: /^https?$/ }).optional(),
    })
    .optional(),
});

export type BuildRecord = z.infer<typeof buildRecord>;

/** What the packager has written beside the app's resources; nothing where the app runs from its sources. */
export function readBuildRecord(resources: string): BuildRecord | undefined {
  try {
    return buildRecord.parse(JSON.parse(readFileSync(join(resources, 'build.json'), 'utf8')));
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code !== 'ENOENT') noteError(failure, 'buildRecord');
    return undefined;
  }
}

export const releasesOf = (build: BuildRecord | undefined): ReleaseFeed | undefined =>
  build?.smokeFeed ?? CHANNEL.releases;
