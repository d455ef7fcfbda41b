import { VantoraMark } from './VantoraMark.tsx';

/** The page was opened without the app's window and without a link of its own. */
export function NoBridge() {
  return (
    <main className="grid h-full place-content-center justify-items-start gap-3 p-8 text-body">
      <VantoraMark size={26} />
      <h1 className="cut-wide text-title">This page needs a link from Vantora</h1>
      <p className="max-w-[46ch] text-ink-2">Start the app, then open the link it gives you. A link works once.</p>
    </main>
  );
}
