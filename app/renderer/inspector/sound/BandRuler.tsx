/*
 * Draws the bands of hearing as a strip, marks the one that holds the frequency and says what is
 * heard there. Widths follow the logarithm of each band's ends, so an octave is equally wide
 * everywhere.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { BANDS } from './effectWords.data.ts';

interface BandRulerProps {
  /** Hertz. */
  frequency: number;
  /**
   * Bands that overlap this range are tinted, apart from the marked one.
   */
  reach: readonly [low: number, high: number];
}

/** Which part of a sound a frequency lies in, and what one hears there. */
export function BandRuler({ frequency, reach: [low, high] }: BandRulerProps) {
  // A border belongs to the upper band, except that the last band keeps its own end. That
  // exception lets through anything higher, which the next line turns away.
  const here = BANDS.find(({ from, to }) => frequency >= from && (frequency < to || to === BANDS.at(-1)!.to));
  if (!here || frequency > here.to) return null;
  return (
    <div data-band={here.name} className="mb-1.5 ml-[84px] text-micro">
      <div className="flex gap-0.5">
        {BANDS.map((band) => (
          <i
            key={band.name}
            title={`${band.name}: ${band.says}`}
            className={classNames(
              'h-1 rounded-[2px]',
              band === here ? 'bg-accent-ink' : band.from < high && band.to > low ? 'bg-ink-3' : 'bg-line-strong',
            )}
            style={{ flexGrow: Math.log(band.to / band.from) }}
          />
        ))}
      </div>
      <p className="mt-1 text-ink-2">
        <b className="font-strong text-ink">{here.name}:</b> {here.says}
      </p>
    </div>
  );
}
