import { Swatches } from '@vantora/kit/colour/Swatches.tsx';
import { appearanceStore, useAppearance } from '../../frame/appearance/appearanceStore.ts';
import { SettingRow } from '../rows/SettingRow.tsx';

/** As the page's tokens have them. */
const accents = [
  { value: 'mint', label: 'Mint', color: '#3ce6ac' },
  { value: 'lagoon', label: 'Lagoon', color: '#62d2f2' },
  { value: 'sunset', label: 'Sunset', color: '#ff9d66' },
  { value: 'straw', label: 'Straw', color: '#f0cd52' },
  { value: 'heather', label: 'Heather', color: '#c9b0f5' },
] as const;

export function AccentRow() {
  const { accent } = useAppearance();
  return (
    <SettingRow setting="accent">
      <Swatches
        label="Accent"
        value={accent}
        options={accents}
        onChange={(chosen) => appearanceStore.write({ ...appearanceStore.read(), accent: chosen })}
      />
    </SettingRow>
  );
}
