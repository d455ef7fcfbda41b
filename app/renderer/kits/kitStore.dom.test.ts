import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useAccount } from '../account/accountStore.ts';
import { kitOf } from './kit.testkit.ts';
import { beginKit, closeKit, createKitFromSite, followKits, openKit, removeKits, useKits } from './kitStore.ts';
import { chooseProjectKit, kitOfProject } from './projectKits.ts';

const scan = (job_id: string, status = 'running') => ({ summary: { scan: { job_id, status } } });
const row = (id: string) => ({ brand_kit_id: id, name: id.toUpperCase(), owned: true });
const signIn = (id: string) => useAccount.setState({ account: { state: 'signed-in', id, email: null, name: null } });

let service: Record<string, ReturnType<typeof vi.fn>>;
let stop: () => void;
/**
 * Counts on across tests and is not reset: followKits ignores a sign-in by the same person, so a
 * repeated id would leave the last test's state in place.
 */
let person = 0;
beforeEach(() => {
  // Must come before followKits and the sign-in, so that the timers they start are fake ones.
  vi.useFakeTimers();
  service = {
    onChanged: vi.fn(() => () => undefined),
    list: vi.fn(async () => ({ kits: ['a', 'b', 'c'].map(row), pinned_brand_kit_id: 'b' })),
    media: vi.fn(async () => null),
    read: vi.fn(async () => kitOf(scan('first'))),
    job: vi.fn(async (id: string) => ({ job_id: id, status: 'running', progress: 40 })),
    create: vi.fn(async () => ({ brand_kit_id: 'holm', job_id: 'first' })),
    picked: vi.fn(async () => 'default'),
  };
  // followKits calls `onChanged` at once, so the stub has to be in place first.
  vi.stubGlobal('desktop', { brandKits: service });
  stop = followKits();
  // Another person each time: nothing of the last test is left.
  signIn(`person ${(person += 1)}`);
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
/**
 * The async form lets promises settle between timers, which the chains of request, answer and next
 * wait depend on.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const shown = () => useKits.getState();

test('a kit whose screen was left before it was made is not opened; its scan is followed all the same', async () => {
  let made: (answer: unknown) => void = () => undefined;
  service.create!.mockReturnValue(new Promise((settle) => (made = settle)));
  beginKit();
  const sent = createKitFromSite(' holm.example ');
  // closeKit sees a kit that is still being made and does not turn the generation, so
  // createKitFromSite stays current and goes on to follow the scan.
  closeKit();
  made({ brand_kit_id: 'holm', job_id: 'first' });
  expect(await sent).toBe(true);
  expect(service.create).toHaveBeenCalledWith('holm.example');
  expect(shown()).toMatchObject({ kitId: null, creating: false, busy: false });
  await pass(2);
  expect(shown()).toMatchObject({ kitId: null, job: { status: 'running', progress: 40 } });
  service.job!.mockImplementation(async (id: string) => ({ job_id: id, status: 'done', progress: 100 }));
  // Counted before the scan ends, to show that its end has the list read again.
  const listings = service.list!.mock.calls.length;
  await pass(10);
  expect(shown().job?.status).toBe('done');
  expect(service.list!.mock.calls.length).toBeGreaterThan(listings);
});

test('a scan that another one has replaced goes on as that one; silence is told, and ends in the end', async () => {
  await openKit('holm');
  await pass(2);
  // keepRecord refuses a lower revision than the one it knows, so the record with the new scan
  // carries a revision of its own.
  service.read!.mockImplementation(async (): Promise<BrandKit> => kitOf({ revision: 2, ...scan('second') }));
  await pass(15);
  expect([shown().job?.job_id, shown().error]).toEqual(['second', null]);
  service.job!.mockRejectedValue(new Error('offline'));
  await pass(20);
  expect(shown().error).toMatch(/Still trying\.$/);
  await pass(60);
  // Once the last message shows, this count must stand still for another minute.
  const asked = service.job!.mock.calls.length;
  expect(shown().error).toMatch(/^We can't hear .* Open the kit again/);
  await pass(60);
  expect(service.job).toHaveBeenCalledTimes(asked);
});

test('kits leave the list at once; one that cannot go comes back with its reason', async () => {
  // Gives the idle read of the list time to run; without it there would be no rows to remove.
  await pass(1);
  service.remove = vi.fn(async (id: string) => {
    if (id === 'b') throw new Error('It is in use.');
    return { at: id === 'a' ? 'done' : 'gone' };
  });
  expect(await removeKits([])).toEqual({ kept: [], deleted: [], already: [] });
  expect(service.remove).not.toHaveBeenCalled();
  service.pick = vi.fn(async () => undefined);
  await chooseProjectKit('/films/of-c', 'c');
  expect(kitOfProject('/films/of-c')).toBe('c');
  // Not awaited yet: the kits leave the list before the first request is answered, and the next
  // checks look at that moment.
  const removing = removeKits(['a', 'b', 'c']);
  expect(shown().list).toEqual([]);
  // What a film was to be made in is gone with its kit.
  expect(kitOfProject('/films/of-c')).toBeNull();
  expect(await removing).toEqual({ kept: [{ id: 'b', why: 'It is in use.' }], deleted: ['a'], already: ['c'] });
  // The service's list still names all three. "a" and "c" stay hidden as deleted, while the
  // refused "b" shows again.
  expect(shown().list).toEqual([row('b')]);
});

test('of two quick choices the second holds, whatever becomes of the first; a failed one gives way', async () => {
  await pass(1);
  const film = `/films/${person}`;
  service.pick = vi.fn(async (_film: string, kit: string) => {
    if (kit !== 'c') throw new Error('The drive is away.');
  });
  const choices = [chooseProjectKit(film, 'a'), chooseProjectKit(film, 'c')];
  expect(kitOfProject(film)).toBe('c');
  // The first choice is refused by the service, yet reports "superseded" and no failure, because
  // "c" had taken its place by then.
  expect(await Promise.all(choices)).toEqual([{ at: 'superseded' }, { at: 'saved', id: 'c' }]);
  expect(await chooseProjectKit(film, 'a')).toEqual({
    at: 'failed',
    message: "Couldn't change this project's kit: The drive is away.",
  });
  expect(kitOfProject(film)).toBe('c');
});
