/*
 * Switches the side column to the export panel, for publish screens whose next step lies there.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useSideColumn } from '../../studio/layout/sideColumn.ts';

export function BackToExport() {
  return <Button onClick={() => useSideColumn.setState({ open: 'export' })}>Back to export</Button>;
}
