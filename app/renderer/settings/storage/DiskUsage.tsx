/*
 * Measures the storage once when it opens, and shows it as a total, a bar and two lists. All of
 * them are derived from the same usage record, so a new record updates them together. Clearing
 * takes two steps: a button opens a question that names the kinds and their size, and only its
 * answer calls clear. A failure appears as an alert below, and whatever was measured before stays
 * visible.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { failureText } from '@vantora/kit/failureText.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { StorageUsage } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { useEffect, useState } from 'react';
import { SettingRow } from '../rows/SettingRow.tsx';

type Kind = StorageUsage['kinds'][number];

/** Shades of ink: the bar tells sizes, and nothing in it is live. */
const looks: Record<Kind['id'], { name: string; ink: number }> = {
  projects: { name: 'Projects', ink: 90 },
  history: { name: 'History', ink: 72 },
  kits: { name: 'Library and brand kits', ink: 58 },
  models: { name: 'Downloaded models', ink: 45 },
  caches: { name: 'Previews and caches', ink: 32 },
  app: { name: 'Vantora', ink: 20 },
};
/**
 * The only kinds that can be cleared. The button, the question and the loop in clear all follow
 * from this set, so an id added here is offered and deleted without further changes.
 */
const clearable = new Set<Kind['id']>(['models', 'caches']);
const sum = (kinds: Kind[]) => kinds.reduce((total, { bytes }) => total + bytes, 0);
/**
 * Mixes the ink into the ground colour, so the shades follow the theme: projects are 90% ink and
 * 10% ground. The bar and the dots in the lists share it, which ties a name to its segment.
 */
const shade = ({ id }: Kind) => ({ background: `color-mix(in oklab, var(--ink) ${looks[id].ink}%, var(--ground))` });

/** What takes room, by kind, and a way to give back what can be made again. */
export function DiskUsage() {
  const [usage, setUsage] = useState<StorageUsage>();
  const [isAsking, setAsking] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  // An answer that comes after the page has closed is ignored. If measuring fails, usage stays
  // undefined, so the alert shows without a bar or a total.
  useEffect(() => {
    let isHere = true;
    desktop.projects.storageUsage(true).then(
      (read) => isHere && setUsage(read),
      (failure: unknown) => isHere && setProblem(failureText(failure, 'Could not measure. Open this page again.')),
    );
    return () => void (isHere = false);
  }, []);

  // Empty kinds are left out everywhere, also from the bar, where each segment has a minimum width
  // and would show up even at zero bytes. Before the first answer the list is empty.
  const kinds = usage?.kinds.filter(({ bytes }) => bytes > 0) ?? [];
  // When nothing here takes room, there is no button to clear.
  const spare = kinds.filter(({ id }) => clearable.has(id));
  // Each kind falls into exactly one group, so the two subtotals add up to the total above.
  const groups = [
    { title: 'Yours', of: kinds.filter(({ yours }) => yours) },
    { title: 'The app’s', of: kinds.filter(({ yours }) => !yours) },
  ];

  async function clear() {
    setBusy(true);
    // An earlier failure is wiped before the new attempt, or it would still stand there after a
    // success.
    setProblem(undefined);
    try {
      // The kinds are cleared one after another, and each reply replaces the usage, so the sizes
      // shrink along the way. The loop runs over the list as it was at the click. With models and
      // caches to clear, a failure at the first skips the second; a failure at the second keeps
      // the result of the first on screen.
      for (const { id } of spare) setUsage(await desktop.projects.clearStorage(id));
    } catch (failure) {
      setProblem(failureText(failure, 'Could not clear all of it. Try again.'));
    }
    // Reached after a failure as well, since the catch does not throw again. The question closes
    // either way, and if something clearable is left, the button returns for another attempt.
    setBusy(false);
    setAsking(false);
  }

  return (
    <>
      <SettingRow setting="diskSpace" hint={usage ? 'Checked just now.' : problem ? undefined : 'Measuring…'}>
        {usage && <span className="figures text-title">{fileSize(sum(kinds))}</span>}
      </SettingRow>
      {usage && (
        <>
          <div
            role="img"
            aria-label={kinds.map((kind) => `${looks[kind.id].name} ${fileSize(kind.bytes)}`).join(', ')}
            className="flex h-3 gap-0.5 overflow-hidden rounded-clip"
          >
            {kinds.map((kind) => (
              <i key={kind.id} className="min-w-1" style={{ ...shade(kind), flex: `${kind.bytes} 0 0` }} />
            ))}
          </div>
          <div className="my-4 grid grid-cols-2 gap-x-10">
            {groups.map(({ title, of }) => (
              <section key={title} aria-label={title}>
                <h3 className="flex justify-between pb-1 font-strong">
                  {title} <span className="figures">{fileSize(sum(of))}</span>
                </h3>
                {of.map((kind) => (
                  <div key={kind.id} className="flex items-center gap-2 py-0.5 text-read text-ink-2">
                    <i className="size-2 flex-none rounded-full" style={shade(kind)} />
                    <span className="flex-1">{looks[kind.id].name}</span>
                    <span className="figures">{fileSize(kind.bytes)}</span>
                  </div>
                ))}
              </section>
            ))}
          </div>
        </>
      )}
      {spare.length > 0 && !isAsking && (
        <Button kind="line" onClick={() => setAsking(true)}>
          Clear…
        </Button>
      )}
      {isAsking && (
        <div role="group" aria-label="Confirm clear" className="grid gap-2.5 rounded-panel bg-sunk p-3">
          <div>
            <div className="font-strong">
              Clear {spare.map(({ id }) => looks[id].name).join(' and ')}, {fileSize(sum(spare))}?
            </div>
            <div className="text-read text-ink-2">Each downloads or is made again the next time it's needed.</div>
          </div>
          <div className="flex gap-2">
            <Button kind="solid" busy={isBusy} onClick={() => void clear()}>
              Clear {fileSize(sum(spare))}
            </Button>
            <Button disabled={isBusy} onClick={() => setAsking(false)}>
              Cancel
            </Button>
          </div>
        </div>
      )}
      {problem && (
        <p role="alert" className="py-2 text-read text-failed">
          {problem}
        </p>
      )}
    </>
  );
}
