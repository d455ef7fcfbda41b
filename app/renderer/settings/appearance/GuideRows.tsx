/*
 * Sets the size, colour and skin of the guide. Size and colour are written to the appearance store
 * at once and come back through its hook, so the slider, the figure and the preview all follow the
 * stored look.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Swatches } from '@vantora/kit/colour/Swatches.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { GUIDE_SIZES, type GuideLook } from '@vantora/studio-contracts/appearance.ts';
import { appearanceStore, useAppearance } from '../../frame/appearance/appearanceStore.ts';
import { SkinSwitcher } from '../../lessons/award/SkinSwitcher.tsx';
import { SettingRow } from '../rows/SettingRow.tsx';
import { ColorDot } from './ColorField.tsx';

/**
 * The hex is itself the value, so a preset and a free colour are stored in the same form.
 */
const colours = [
  { value: '#3ce6ac', label: 'Mint' },
  { value: '#ffb35c', label: 'Apricot' },
  { value: '#ff8f7d', label: 'Coral' },
  { value: '#8fb7ff', label: 'Sky' },
  { value: '#d9a9f0', label: 'Lilac' },
  { value: '#efe6d3', label: 'Sand' },
].map((one) => ({ ...one, color: one.value }));

/**
 * Rounding hides the error of binary fractions: 1.15 * 100 gives 114.99999999999999, shown as
 * 115%.
 */
const percent = (size: number) => `${Math.round(size * 100)}%`;

function change(part: Partial<GuideLook>) {
  // Read at the moment of the change, not at the last drawing, so that quick changes build on each
  // other. Both levels are spread to keep the other settings.
  const appearance = appearanceStore.read();
  appearanceStore.write({ ...appearance, agent: { ...appearance.agent, ...part } });
}

export function GuideRows() {
  const { body, size } = useAppearance().agent;
  // Compared as exact text, so the presets must stay in lower case like the colours that the wheel
  // hands over. When no preset matches, no swatch is marked and the last button takes the colour
  // and a ring. Otherwise that button shows a ring of the presets, with the first repeated at the
  // end to close the circle without a seam.
  const isOther = colours.every(({ value }) => value !== body);
  // Serves preview and commit alike, so the store already changes while the slider moves.
  const setSize = (next: number) => change({ size: next });
  // Under another coat it would not be seen.
  const setBody = (next: string) => change({ body: next, skin: 'stock' });
  return (
    <section aria-labelledby="guide-title" className="pt-8">
      <h2 id="guide-title" className="cut-wide mb-3 text-title">
        Zibbo
      </h2>
      <SettingRow setting="size">
        <div className="flex items-center gap-4">
          <Slider
            label="Size"
            min={GUIDE_SIZES.least}
            max={GUIDE_SIZES.most}
            step={0.05}
            value={size}
            valueText={percent}
            onPreview={setSize}
            onCommit={setSize}
            className="w-[170px]"
          />
          <span className="figures w-10 text-right">{percent(size)}</span>
          <span data-nib-preview aria-hidden className="grid size-[62px] place-items-center">
            <Zibbo size={38 * size} />
          </span>
        </div>
      </SettingRow>
      <SettingRow setting="guideColour">
        <div className="flex items-center gap-3">
          <Swatches label="Zibbo color" value={isOther ? undefined : body} options={colours} onChange={setBody} />
          <ColorDot
            label="Any color"
            value={body}
            paint={isOther ? body : `conic-gradient(${[...colours, colours[0]!].map(({ value }) => value).join()})`}
            onChange={setBody}
            className={classNames('size-5 ring-offset-[2.5px] ring-offset-ground', isOther && 'ring-2 ring-ink')}
          />
        </div>
      </SettingRow>
      <SettingRow setting="guideSkin" stacked>
        <SkinSwitcher from="settings" showLocked />
      </SettingRow>
    </section>
  );
}
