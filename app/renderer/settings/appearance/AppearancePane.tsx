import { AccentRow } from './AccentRow.tsx';
import { ModePicker } from './ModePicker.tsx';

export function AppearancePane() {
  return (
    <>
      <ModePicker />
      <AccentRow />
    </>
  );
}
