import { useEffect, useState } from 'react';

const around = 2 * Math.PI * 6;

/** A small ring that fills to a fraction and shows each change on its way. */
export function ProgressRing({ fraction }: { fraction: number }) {
  const filled = Math.min(1, Math.max(0, fraction));
  const [shown, setShown] = useState(0);

  // The empty ring has to be painted once, or there is nothing for the transition to start from.
  useEffect(() => {
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setShown(filled));
    });
    return () => cancelAnimationFrame(frame);
  }, [filled]);

  return (
    <svg aria-hidden viewBox="0 0 15 15" className="size-[15px] flex-none -rotate-90 fill-none stroke-[2.8]">
      <circle cx="7.5" cy="7.5" r="6" className="stroke-line-strong" />
      <circle
        cx="7.5"
        cy="7.5"
        r="6"
        strokeDasharray={around}
        strokeDashoffset={around * (1 - shown)}
        className="stroke-accent transition-[stroke-dashoffset] duration-500 ease-out motion-reduce:transition-none"
      />
      <circle
        cx="7.5"
        cy="7.5"
        r="6"
        strokeDasharray={`${around / 8} ${around}`}
        className="origin-center animate-turn stroke-raised opacity-60 motion-reduce:hidden"
      />
    </svg>
  );
}
