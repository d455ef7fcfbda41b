import type { LaunchBanner } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { flagDefaults } from '@vantora/studio-contracts/flags/flagDefaults.data.ts';
import type { FlagName } from '@vantora/studio-contracts/flags/flags.ts';
import { isOlder } from '@vantora/studio-contracts/updates/isOlder.ts';
import { createHash } from 'node:crypto';
import { z } from 'zod';

const mostOnMakeTab = 5;

const banner = z.looseObject({
  featureFlag: z.enum(Object.keys(flagDefaults) as FlagName[]),
  html: z.string().min(1).max(200_000),
  label: z.string().min(1).max(200),
  prefill: z
    .object({
      ability: z.string().max(80),
      duration: z.number().positive().optional(),
      text: z.string().max(2_000).optional(),
      photo: z.boolean().optional(),
    })
    .optional(),
  tab: z.string().optional(),
  /** The only builds it is for. */
  builds: z.array(z.string()).optional(),
  /** It is for older builds than this one. */
  below: z.string().optional(),
});

/** What became of a payload, beside its banners. */
interface BannerReports {
  /** `path`: where in the payload. */
  refused: (refusal: { path: string; reason: string; featureFlag?: string }) => void;
  /** A newer banner, about a flag that this build does not know. */
  skipped: (flag: string) => void;
  trimmed: (counts: { variant: string; kept: number; dropped: number }) => void;
}

interface BannerReader extends BannerReports {
  /** The running build; nothing for one without a label. */
  build: string | undefined;
  log?: (line: string) => void;
}

const joined = (...path: PropertyKey[]) => path.map(String).filter(Boolean).join('.');

/** Reads the banners that a flag brings along. What is wrong with one costs that one alone. */
export function createBannerReader({ build, log = console.info, refused, skipped, trimmed }: BannerReader) {
  /** The same payload is read again whenever a flag changes. */
  const told = new Set<string>();
  const isNews = (what: string) => told.size < told.add(what).size;

  function isFor({ below, builds }: z.infer<typeof banner>): boolean {
    if (builds && !(build !== undefined && builds.includes(build))) return false;
    return below === undefined || (build !== undefined && isOlder(build, below));
  }

  function readOne(entry: unknown, path: string, payload: string): LaunchBanner[] {
    const read = banner.safeParse(entry);
    const named = (entry as { featureFlag?: unknown } | null)?.featureFlag;
    if (!read.success) {
      const [issue] = read.error.issues;
      const isUnknownFlag = issue!.path[0] === 'featureFlag' && typeof named === 'string';
      if (isUnknownFlag && /^[a-z\d]+(-[a-z\d]+)+$/.test(named)) {
        if (isNews(`${payload} ${named}`)) skipped(named);
      } else {
        const featureFlag = typeof named === 'string' && Object.hasOwn(flagDefaults, named) ? named : undefined;
        refused({
          path: joined(path, ...issue!.path),
          reason: issue!.code.replaceAll('_', '-'),
          ...(featureFlag && { featureFlag }),
        });
      }
      return [];
    }
    const { below: _below, builds, ...kept } = read.data;
    if (isFor(read.data)) return [kept as LaunchBanner];
    if (builds && build !== undefined && builds.every((one) => isOlder(one, build)))
      refused({ path: joined(path, 'builds'), reason: 'builds-ran-out', featureFlag: kept.featureFlag });
    else log(`launch banner: skipped a banner whose build rule leaves out ${build ?? 'an unlabelled run'}`);
    return [];
  }

  return (payload: unknown, variant = ''): LaunchBanner[] => {
    if (payload === undefined || payload === null) return [];
    const parsed = parsePayload(payload);
    if (parsed === undefined) {
      refused({ path: 'payload', reason: 'not JSON' });
      return [];
    }
    const hash = createHash('sha1').update(JSON.stringify(parsed)).digest('hex');
    const banners = Array.isArray(parsed)
      ? parsed.flatMap((entry, place) => readOne(entry, String(place), hash))
      : readOne(parsed, '', hash);

    const onMakeTab = banners.filter(({ tab }) => tab === 'make');
    const dropped = onMakeTab.slice(mostOnMakeTab);
    if (dropped.length > 0 && isNews(hash)) {
      log(`launch banner: ${onMakeTab.length} banners for the Make tab; the first ${mostOnMakeTab} show`);
      trimmed({ variant, kept: mostOnMakeTab, dropped: dropped.length });
    }
    return banners.filter((one) => !dropped.includes(one));
  };
}

/** Payloads come as JSON text or as the value itself. Nothing: it is neither. */
export function parsePayload(payload: unknown): unknown {
  if (typeof payload !== 'string') return payload;
  try {
    return JSON.parse(payload);
  } catch {
    return undefined;
  }
}
