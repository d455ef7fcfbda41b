import type { ReferenceReading } from '@vantora/studio-contracts/making/references.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { accountNow, useAccount } from '../../account/accountStore.ts';
import { findPayer } from '../../account/whoPays.ts';
import { askKeyForReference, wasKeyAsked } from '../../composer/tools/referenceVideoStart.ts';
import type { ReferenceSource } from '../../frame/hosts/hosts.ts';
import { noteError, track } from '../../frame/reports.ts';
import { useStart } from '../start/startStore.ts';
import { exampleNow } from './examples.ts';

interface Known {
  reading?: ReferenceReading;
  /** Too large for the model, or nobody knows why. */
  failure?: 'big' | 'failed' | undefined;
  at: 'checking' | 'needs-key' | 'reading' | 'asked';
}

/** What is known of each reference, by its address or place. It lasts as long as the page. */
const useReadings = create<Record<string, Known>>(() => ({}));

const keep = (key: string, change: Partial<Known>) =>
  useReadings.setState((all) => ({ [key]: { at: 'checking', ...all[key], ...change } }));

function requestOf(source: ReferenceSource): { url: string } | { path: string } | undefined {
  if (source.kind !== 'example') return { path: source.path };
  const url = exampleNow(source.id)?.reference;
  return url === undefined ? undefined : { url };
}

function readingKey(source: ReferenceSource | null): string | undefined {
  const request = source && requestOf(source);
  return request ? ('url' in request ? request.url : request.path) : undefined;
}

/** An example comes with a reading of its own; what is read anew tells only better what can be swapped. */
const shippedReading = (source: ReferenceSource): ReferenceReading | undefined =>
  source.kind === 'example' ? exampleNow(source.id)?.reading : undefined;

/** Has the reference read, once, where somebody pays for it. */
async function startReading(source: ReferenceSource): Promise<void> {
  const key = readingKey(source);
  if (key === undefined || accountNow() === null) return;
  const known = useReadings.getState()[key];
  if (
    known &&
    (known.at === 'checking' || known.at === 'reading' || (known.at === 'asked' && known.failure !== 'failed'))
  )
    return;
  const shipped = shippedReading(source);
  keep(key, { at: 'checking', ...(shipped && !known?.reading && { reading: shipped }) });
  const payer = await findPayer('reading').catch(() => undefined);
  // Nobody is asked for a key because it could not be found out who pays.
  if (!payer || 'payer' in payer) return askReading(source);
  keep(key, { at: 'needs-key' });
  // The person is asked once; from then on only by their own press.
  if (!wasKeyAsked()) askForKey(source);
}

/** The dialog for the person's key; the reading begins once it is saved. */
export function askForKey(source: ReferenceSource): void {
  askKeyForReference({ then: () => void startReading(source) });
}

export const retryReading = (source: ReferenceSource): Promise<void> => askReading(source, true);

async function askReading(source: ReferenceSource, again = false): Promise<void> {
  const [request, key] = [requestOf(source), readingKey(source)];
  if (!request || key === undefined) return;
  keep(key, { at: 'reading', failure: undefined });
  const since = Date.now();
  let outcome: string;
  try {
    const answer = await desktop.assets.analyzeReference({ ...request, ...(again && { again }) });
    if (answer !== null && typeof answer === 'object') {
      const shipped = shippedReading(source);
      keep(key, { reading: shipped ? { ...shipped, inputs: answer.inputs } : answer });
      outcome = 'answered';
    } else {
      keep(key, { failure: answer === 'too_big' ? 'big' : 'failed' });
      outcome = answer === null ? 'unknown' : 'missed';
    }
  } catch (failure) {
    noteError(failure, 'reference analysis');
    keep(key, { failure: 'failed' });
    outcome = 'unknown';
  }
  keep(key, { at: 'asked' });
  const kind = outcome === 'answered' ? useReadings.getState()[key]!.reading!.kind : '';
  track(`reference_video_read_finished:${outcome}:${Date.now() - since}:${kind}`);
}

export interface SourceReading {
  reading: ReferenceReading | undefined;
  failure: 'big' | 'failed' | undefined;
  /** "off": nothing is read of it. */
  state: 'off' | 'read' | 'needs-key' | 'reading' | 'failed' | 'checking';
}

function stateOf(known: Known | undefined): SourceReading['state'] {
  if (known?.reading) return 'read';
  if (!known || known.at === 'checking') return 'checking';
  return known.at === 'asked' ? 'failed' : known.at;
}

/** What is known of a reference. It is read, which may cost, once the person sees the sheet that it lies on. */
export function useReading(source: ReferenceSource | null): SourceReading {
  const isSeen = useStart(({ way }) => way === 'reference');
  const key = readingKey(source);
  const known = useReadings((all) => (key === undefined ? undefined : all[key]));
  const hasServices = useAccount(({ account }) => account !== null);
  useEffect(() => {
    if (source && hasServices && isSeen) void startReading(source);
    // oxlint-disable-next-line react/exhaustive-deps -- a source is what its key says
  }, [key, hasServices, isSeen]);
  const isOff = key === undefined || !hasServices;
  return { reading: known?.reading, failure: known?.failure, state: isOff ? 'off' : stateOf(known) };
}

export const readingNow = (source: ReferenceSource | null): ReferenceReading | undefined => {
  const key = readingKey(source);
  return key === undefined ? undefined : useReadings.getState()[key]?.reading;
};
