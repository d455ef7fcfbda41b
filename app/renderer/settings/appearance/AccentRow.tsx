/*
 * Offers the app's accents and marks the one in force in the mode now seen. A choice is always
 * stored by name, and is also written as a colour into the person's own theme if that mode has
 * one.
 */
import { Swatches } from '@vantora/kit/colour/Swatches.tsx';
import { appearanceStore, useAppearance, useResolvedChrome } from '../../frame/appearance/appearanceStore.ts';
import { SettingRow } from '../rows/SettingRow.tsx';
import { accents } from './accents.ts';
import { themeInForce } from './themes.ts';

/** A theme of the person's own has its own accent, which is then the one that changes. */
export function AccentRow() {
  const appearance = useAppearance();
  const chrome = useResolvedChrome();
  const { accent: inForce } = themeInForce(appearance, chrome);

  function choose(accent: (typeof accents)[number]['value']) {
    const { themes } = appearance;
    const { color } = accents.find(({ value }) => value === accent)!;
    // Without an own theme this stays undefined, so the mode keeps the app's look and finds its
    // accent by name.
    const own = themes[chrome] && { ...themes[chrome], accent: color };
    appearanceStore.write({ ...appearance, accent, themes: { ...themes, [chrome]: own } });
  }

  return (
    <SettingRow setting="accent">
      <Swatches
        label="Accent"
        value={accents.find(({ color }) => color === inForce)?.value}
        options={accents}
        onChange={choose}
      />
    </SettingRow>
  );
}
