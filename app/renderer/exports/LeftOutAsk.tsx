/*
 * Asks whether a cloud upload may go on without some files, and gives the reply to `answer` as
 * true or false. The words come from `leftOutWords`.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { leftOutWords } from './cloudWords.ts';
import type { CloudChoice } from './useCloudChoice.ts';

export function LeftOutAsk({ leftOut, answer }: NonNullable<CloudChoice['ask']>) {
  const { headline, why } = leftOutWords(leftOut);
  // The headline's tooltip lists the path of each left-out file, one to a line. Continue takes the
  // focus, so Enter accepts.
  return (
    <div role="group" aria-label="Files left out of the upload" data-left-out className="rounded-control bg-sunk p-2.5">
      <b className="block font-strong wrap-anywhere" title={leftOut.map(({ path }) => path).join('\n')}>
        {headline}
      </b>
      <p className="mt-1 mb-2 text-ink-2">{why}</p>
      <span className="flex gap-1.5">
        <Button kind="solid" size="tool" autoFocus onClick={() => answer(true)}>
          Continue
        </Button>
        <Button kind="line" size="tool" onClick={() => answer(false)}>
          Cancel
        </Button>
      </span>
    </div>
  );
}
