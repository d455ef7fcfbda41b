/*
 * Stacks the appearance settings; each part goes to the shared store itself, so no props pass
 * here.
 */
import { AccentRow } from './AccentRow.tsx';
import { GuideRows } from './GuideRows.tsx';
import { ModePicker } from './ModePicker.tsx';
import { ThemeEditor } from './ThemeEditor.tsx';

export function AppearancePane() {
  return (
    <>
      <ModePicker />
      <AccentRow />
      <ThemeEditor />
      <GuideRows />
    </>
  );
}
