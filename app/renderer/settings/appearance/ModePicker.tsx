/*
 * Lets the person choose light, dark or the system's mode from three small pictures of the app.
 * The choice goes to the appearance store, and each picture is painted from the theme in force for
 * its mode, so a change of theme or accent shows here too.
 */
import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import type { Chrome, ResolvedChrome } from '@vantora/studio-contracts/appearance.ts';
import { appearanceStore, useAppearance } from '../../frame/appearance/appearanceStore.ts';
import { themeInForce } from './themes.ts';

const modes: readonly { chrome: Chrome; label: string }[] = [
  { chrome: 'paper', label: 'Light' },
  { chrome: 'night', label: 'Dark' },
  { chrome: 'system', label: 'System' },
];

/** Light, dark or as the system has it, each in the looks that it would have. */
export function ModePicker() {
  // This is the choice as stored, which may be "system", and not the mode that it resolves to;
  // otherwise the third tile could never be marked.
  const { chrome } = useAppearance();
  // The system tile is the light preview with a dark one laid over it. The clip keeps the right
  // part of the dark one, along a slanted edge from 60% of the width at the top to 40% at the
  // bottom.
  return (
    <RadioGroup
      aria-label="Mode"
      name="mode"
      data-setting="mode"
      value={chrome}
      onValueChange={(chosen) => appearanceStore.write({ ...appearanceStore.read(), chrome: chosen as Chrome })}
      className="mb-[26px] grid grid-cols-3 gap-4"
    >
      {modes.map((mode) => (
        <label key={mode.chrome} className="group text-center text-ink-2 has-data-checked:text-ink">
          <Radio.Root
            value={mode.chrome}
            className="relative block w-full overflow-hidden rounded-panel ring-1 ring-line-strong ring-offset-ground data-checked:ring-2 data-checked:ring-ink data-checked:ring-offset-2"
          >
            <Preview chrome={mode.chrome === 'night' ? 'night' : 'paper'} />
            {mode.chrome === 'system' && (
              <span className="absolute inset-0 [clip-path:polygon(60%_0,100%_0,100%_100%,40%_100%)]">
                <Preview chrome="night" />
              </span>
            )}
          </Radio.Root>
          <span className="mt-[9px] block font-strong">{mode.label}</span>
        </label>
      ))}
    </RadioGroup>
  );
}

/**
 * Takes the mode as a prop, so a tile can show a look that is not the one now in use. The side
 * column is the background with 6% of the text colour mixed in, which keeps it visible on light
 * and dark grounds.
 */
function Preview({ chrome }: { chrome: ResolvedChrome }) {
  const { background, foreground, accent } = themeInForce(useAppearance(), chrome);
  return (
    <span className="flex aspect-[16/10] w-full" style={{ background, color: foreground }}>
      <span
        className="grid w-1/3 content-start gap-[7px] px-3 py-4"
        style={{ background: `color-mix(in oklab, ${background} 94%, ${foreground})` }}
      >
        <Bar width={80} opacity={0.5} />
        <Bar width={60} opacity={0.3} />
        <Bar width={70} opacity={0.3} />
      </span>
      <span className="relative grid flex-1 content-start gap-[7px] px-3.5 py-4">
        <Bar width={70} opacity={0.8} />
        <Bar width={90} opacity={0.35} />
        <Bar width={50} opacity={0.35} />
        <i className="absolute right-3 bottom-3 h-3 w-[30px] rounded-full" style={{ background: accent }} />
      </span>
    </span>
  );
}

/**
 * Painted in the current text colour that the preview sets, so opacity alone tells strong lines
 * from faint ones.
 */
function Bar({ width, opacity }: { width: number; opacity: number }) {
  return <i className="block h-[5px] rounded-full bg-current" style={{ width: `${width}%`, opacity }} />;
}
