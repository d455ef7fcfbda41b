import type { WebsiteLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { z } from 'zod';
import type { ShippedLook } from './captionStyles.ts';

const mostKept = 12;
/** Before a website's name, in place of a look's own. */
const idStart = 'site-';

/** All of them draw their lines alike. */
const descriptor = { facets: { reveal: 'line' } };

const kept = z.object({
  domain: z.string(),
  family: z.string().regex(/^[\w .'-]+$/),
  accent: z.string().regex(/^#[\da-f]{6}$/i),
  colors: z.array(z.string()),
  fonts: z.array(z.string()),
  note: z.string(),
}) satisfies z.ZodType<WebsiteLook>;

/** The looks of websites that have been read, the last one first. */
export function createWebsiteLooks(file: string) {
  const list = async () =>
    ((await readKept(file, [])) as unknown[]).flatMap((entry) => kept.safeParse(entry).data ?? []);
  return {
    looks: async (): Promise<ShippedLook[]> => (await list()).map(websiteStyle),
    descriptorOf: (id: string) => (id.startsWith(idStart) ? descriptor : undefined),
    async keep(look: WebsiteLook): Promise<string> {
      await withFileLock(file, async () => {
        const others = (await list()).filter(({ domain }) => domain !== look.domain);
        await writeKept(file, [kept.parse(look), ...others].slice(0, mostKept));
      });
      return idStart + look.domain;
    },
  };
}

function websiteStyle({ domain, family, accent, note }: WebsiteLook): ShippedLook {
  const font = family.replaceAll("'", String.raw`\'`);
  return {
    id: idStart + domain,
    title: domain,
    description: [`In the colors and the font of ${domain}`, note].filter(Boolean).join('. '),
    tags: ['website'],
    ...descriptor,
    baseline: { primary: '#ffffff', highlight: accent, font: { fontFamily: family } },
    css: [
      `.caption-group { padding: 0.34em 0.72em 0.4em; border-radius: 0.5em; background: rgb(22 22 24 / 0.9); color: #ffffff; font: 600 5cqmin/1.28 '${font}', sans-serif; }`,
      `.caption-group span.now { color: color-mix(in oklab, ${accent} calc(var(--in) * 100%), #ffffff); }`,
    ],
  };
}
