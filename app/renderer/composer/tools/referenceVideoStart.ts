import { type KeyFor, openKeyAsk } from '../../frame/keyAsk.ts';
import { track } from '../../frame/reports.ts';
import type { ReferenceSource, ReferenceStart } from '../../frame/hosts/hosts.ts';
import { neighbour } from '../neighbours.ts';
import { referenceExample } from '../references/promptReference.ts';

interface ReferenceDraft {
  source: ReferenceSource | null;
  link: string;
  takes: { path: string }[];
  avatarImages: { path: string }[];
  assets: { path: string }[];
}

/** A saved draft of the flow, without what is no longer on this computer. */
export async function checkReferenceDraft<Draft extends ReferenceDraft>(draft: Draft): Promise<Draft> {
  const files = new Set(await desktop.assets.draftFiles('reference-video'));
  const isThere = ({ path }: { path: string }) => files.has(path);
  const { assets, avatarImages, link, source, takes } = draft;
  const isKept =
    source === null ||
    (source.kind === 'example'
      ? referenceExample(source.id) !== undefined
      : isThere(source) && (source.kind === 'file' || source.items.every(isThere)));
  return {
    ...draft,
    source: isKept ? source : null,
    link: !isKept && source.kind === 'link' ? source.url : link,
    takes: takes.filter(isThere),
    avatarImages: avatarImages.filter(isThere),
    assets: assets.filter(isThere),
  };
}

let isKeyAsked = false;
/** The person has been asked for their key in this page's life, and may have declined. */
export const wasKeyAsked = (): boolean => isKeyAsked;

/** Asks for the key that pays for what follows a reference video. */
export function askKeyForReference({ skip, then }: Pick<KeyFor, 'skip' | 'then'>): void {
  isKeyAsked = true;
  track('reference_video_key_asked');
  openKeyAsk({
    from: 'reference',
    // oxlint-disable-next-line unicorn/no-thenable -- the name is the ask's own
    then() {
      track('reference_video_key_saved');
      then?.();
    },
    ...(skip && {
      skip() {
        track('reference_video_key_skipped');
        skip();
      },
    }),
  });
}

/** What the person had begun when they were asked for their key: a second start without words takes it up. */
let pending: ReferenceStart | null = null;

/** Opens the flow that follows a reference video, once somebody pays for it. */
export async function startReferenceVideo(given: Partial<ReferenceStart> = {}, surface?: string): Promise<void> {
  const flow = neighbour('referenceVideos');
  if (!flow) return;
  const asked = { source: null, idea: '', link: '', ...given };
  const begun = asked.source || asked.idea || asked.link ? asked : pending;
  const open = () => {
    pending = null;
    flow.open(begun ?? asked, surface);
  };
  const hasKey = await desktop.zentrikKey.peek().then(Boolean, () => true);
  if (await flow.canGoAhead(hasKey)) return open();
  pending = begun;
  askKeyForReference({ then: open, skip: open });
}
