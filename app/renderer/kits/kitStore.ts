import type { BrandKit, ListedKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { create } from 'zustand';
import { accountNow, useAccount } from '../account/accountStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { followScan, type ScanJob } from './followScan.ts';
import { forgetMedia, loadKitFonts } from './kitMedia.ts';
import { isOver, kitName } from './kitRecord.ts';
import { forgetRecords, keepRecord, readRecord, recordNow } from './kitRecords.ts';

interface KitsState {
  list: ListedKit[] | null;
  /** The kit that the workspace uses for its videos. */
  defaultId: string | null;
  listError: string | null;
  /** The screen on which a new kit begins. */
  creating: boolean;
  /** The kit that is open; none while the list is shown. */
  kitId: string | null;
  /** Its record once that is read. In the list: of the kit that is being read from its site. */
  kit: BrandKit | null;
  /** What reads the open kit from its site. */
  job: ScanJob | null;
  error: string | null;
  /** A new kit is being sent, or a change to the open one. */
  busy: boolean;
}

const nothing: KitsState = {
  list: null,
  defaultId: null,
  listError: null,
  creating: false,
  kitId: null,
  kit: null,
  job: null,
  error: null,
  busy: false,
};

export const useKits = create<KitsState>(() => nothing);
const set = useKits.setState;

/** Rises with whatever turns to another kit; what was begun before it may end, and changes nothing. */
let generation = 0;
const turn = () => {
  const own = ++generation;
  return () => own === generation;
};

/** Of kits that are being deleted, or are: no list shows them. */
const leaving = new Set<string>();
let listed: ListedKit[] = [];
let listing: Promise<void> | undefined;
/** Rises as another person signs in: no answer for the last one may show. */
let generationOfPerson = 0;

const showList = () => set({ list: listed.filter(({ brand_kit_id: id }) => !leaving.has(id)) });

/** Read anew, after what is being read already: that may be older than what led here. */
export function refreshKits(): Promise<void> {
  const own = Promise.resolve(listing)
    .then(readList)
    .finally(() => {
      if (listing === own) listing = undefined;
    });
  listing = own;
  return own;
}

async function readList() {
  const before = generationOfPerson;
  try {
    const { kits, pinned_brand_kit_id: defaultId } = await desktop.brandKits.list();
    if (before !== generationOfPerson) return;
    listed = kits;
    set({ defaultId, listError: null });
    showList();
  } catch (failure) {
    if (before === generationOfPerson) set({ listError: failureSentence(failure) });
  }
}

/** For a page that needs the list, which may be there. */
export function readKits(): void {
  if (accountNow()?.state === 'signed-in' && !useKits.getState().list && !listing) void refreshKits();
}

export const listedKit = (id: string): ListedKit | undefined => listed.find((kit) => kit.brand_kit_id === id);

/** Its name wherever only the id is known. */
export const nameOfKit = (id: string): string => kitName(listedKit(id) ?? recordNow(id));

const started = (jobId: string, status: string): ScanJob => ({ job_id: jobId, status, progress: 0, detail: null });

/** The type of a kit is there when it shows. A font that takes its time comes later. */
const withFonts = async (kit: BrandKit) => {
  await Promise.race([loadKitFonts(kit), new Promise((late) => setTimeout(late, 800))]);
  return kit;
};

function follow(kitId: string, jobId: string, isCurrent: () => boolean, kit: BrandKit | null, readAt?: number) {
  void followScan({
    kitId,
    jobId,
    kit,
    readAt,
    isCurrent,
    tell(news) {
      if ('job' in news && news.job.status === 'done' && news.kit) void loadKitFonts(news.kit);
      // Also while no kit is open: the list shows it growing.
      set(news);
    },
  }).then((isSeen) => {
    if (isSeen) return refreshKits();
    // In the list nobody reads why it is not heard any more; its cards look for themselves.
    if (isCurrent() && useKits.getState().kitId === null) set({ job: null, kit: null, error: null });
    return undefined;
  });
}

export async function openKit(kitId: string): Promise<void> {
  const isCurrent = turn();
  set({ creating: false, kitId, kit: null, job: null, error: null, busy: false });
  try {
    const kit = await readRecord(kitId);
    const { job_id: jobId, status } = kit.summary?.scan ?? {};
    const scan = jobId && !isOver(status) ? jobId : undefined;
    const ready = scan ? kit : await withFonts(kit);
    if (!isCurrent()) return;
    set({ kit: ready, ...(scan && { job: started(scan, 'running') }) });
    if (scan) follow(kitId, scan, isCurrent, kit, Date.now());
  } catch (failure) {
    if (isCurrent()) set({ error: failureSentence(failure) });
  }
}

/** Back to the list. A scan goes on, and the list shows what it finds. */
export function closeKit(): void {
  const { busy, creating, error, job } = useKits.getState();
  // Of a scan that is not heard any more the list has nothing to show.
  const isRead = job !== null && !isOver(job.status) && error === null;
  // A kit that is being made is not waited for here, and comes all the same.
  const isMade = creating && busy;
  if (!isRead && !isMade) turn();
  set({ creating: false, kitId: null, ...(!isRead && { kit: null, job: null }), error: null, busy: isMade });
  void refreshKits();
}

export function beginKit(): void {
  turn();
  set({ creating: true, kitId: null, kit: null, job: null, error: null, busy: false });
}

export async function createKitFromSite(site: string): Promise<boolean> {
  const isCurrent = turn();
  set({ busy: true, error: null });
  try {
    const { brand_kit_id: id, job_id: jobId } = await desktop.brandKits.create(site.trim());
    const kit = await readRecord(id).catch(() => null);
    const readAt = kit ? Date.now() : undefined;
    if (!isCurrent()) return true;
    const opened = useKits.getState().creating ? { kitId: id, kit } : { kitId: null, kit: null };
    set({ ...opened, creating: false, busy: false, job: started(jobId, 'queued') });
    void refreshKits();
    follow(id, jobId, isCurrent, kit, readAt);
    return true;
  } catch (failure) {
    if (isCurrent()) set({ busy: false, error: failureSentence(failure) });
    return false;
  }
}

export async function createKitFromPdf(): Promise<{ id: string; name: string } | null> {
  const isCurrent = turn();
  set({ busy: true, error: null });
  try {
    const made = await desktop.brandKits.createFromPdf();
    if (!made) {
      if (isCurrent()) set({ busy: false });
      return null;
    }
    const id = made.brand_kit_id;
    const kit = await readRecord(id).catch(() => null);
    if (isCurrent()) {
      const isWatched = useKits.getState().creating;
      set({ busy: false, ...(isWatched && { creating: false, kitId: id, kit, job: null }) });
    }
    void refreshKits();
    return { id, name: kitName(kit ?? undefined) };
  } catch (failure) {
    if (isCurrent()) set({ busy: false, error: failureSentence(failure) });
    return null;
  }
}

/** Reads the site for a kit that is there: the first time, or once more. */
export async function scanKit(kitId: string, site: string): Promise<void> {
  const isCurrent = turn();
  set({ busy: true, error: null });
  try {
    const { job_id: jobId } = await desktop.brandKits.scan(kitId, site.trim());
    if (!isCurrent()) return;
    set({ busy: false, job: started(jobId, 'queued') });
    void refreshKits();
    follow(kitId, jobId, isCurrent, useKits.getState().kit);
  } catch (failure) {
    if (isCurrent()) set({ busy: false, error: failureSentence(failure) });
  }
}

export interface RemovedKits {
  kept: { id: string; why: string }[];
  deleted: string[];
  /** Somebody else had deleted them. */
  already: string[];
}

/** `optimistic`: they leave the list at once, and those that cannot be deleted come back. */
export async function removeKits(ids: readonly string[], optimistic = true): Promise<RemovedKits> {
  const outcome: RemovedKits = { kept: [], deleted: [], already: [] };
  if (ids.length === 0) return outcome;
  const leave = () => {
    ids.forEach((id) => leaving.add(id));
    showList();
  };
  if (optimistic) leave();
  const ends = await Promise.allSettled(ids.map((id) => desktop.brandKits.remove(id, true)));
  ends.forEach((end, place) => {
    const id = ids[place]!;
    if (end.status === 'rejected') outcome.kept.push({ id, why: failureSentence(end.reason) });
    else outcome[end.value.at === 'done' ? 'deleted' : 'already'].push(id);
  });
  if (!optimistic) leave();
  for (const { id } of outcome.kept) leaving.delete(id);
  showList();
  return outcome;
}

/** For all new videos of the workspace. */
export async function makeDefault(kitId: string): Promise<{ text: string; bad: boolean }> {
  try {
    const answer = await desktop.brandKits.setDefault(kitId);
    await refreshKits();
    return answer;
  } catch (failure) {
    return { text: failureSentence(failure), bad: true };
  }
}

const whenIdle = (then: () => void) =>
  'requestIdleCallback' in globalThis ? requestIdleCallback(then, { timeout: 2000 }) : setTimeout(then);

/** Kits change in other windows, by agents, and with the account. */
export function followKits(): () => void {
  const person = () => {
    const account = accountNow();
    return account?.state === 'signed-in' ? `${account.id ?? account.email} ${account.space?.space_id}` : undefined;
  };
  let before = person();
  const stops = [
    useAccount.subscribe(() => {
      const now = person();
      if (now === before) return;
      before = now;
      generationOfPerson += 1;
      turn();
      leaving.clear();
      listed = [];
      listing = undefined;
      forgetRecords();
      forgetMedia();
      set(nothing);
      // Home shows first.
      whenIdle(readKits);
    }),
    desktop.brandKits.onChanged(({ kitId }) => {
      if (useKits.getState().list) void refreshKits();
      if (kitId && recordNow(kitId)) void readRecord(kitId).then(showChanged, () => undefined);
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

/** Takes the place of the open kit's record, unless a later one is there. */
export function showChanged(kit: BrandKit): void {
  const latest = keepRecord(kit);
  if (useKits.getState().kit?.brand_kit_id === latest.brand_kit_id) set({ kit: latest });
}
