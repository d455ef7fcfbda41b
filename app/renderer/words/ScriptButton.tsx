/*
 * Draws the button that hands ColumnButton the script column's name.
 */
import { ColumnButton } from '../studio/layout/ColumnButton.tsx';

export function ScriptButton() {
  return (
    <ColumnButton column="script" icon="script" opens="the script">
      Script
    </ColumnButton>
  );
}
