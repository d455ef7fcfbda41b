import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useShownFile } from '../../stage/useShownFile.ts';
import { useChosen } from '../chosen.ts';
import { BindButton } from '../variables/BindButton.tsx';

/** Which picture it shows. Another one comes by the menu, or from a variable. */
export function PictureRow() {
  const { selection } = useChosen();
  const shown = useShownFile(selection);
  if (selection.tagName !== 'img') return null;
  return (
    <PropertyRow name="Picture" own>
      <span className="min-w-0 flex-1 truncate text-ink-2">{shown?.path.split('/').at(-1) ?? 'From elsewhere'}</span>
      <BindButton binding="src" />
    </PropertyRow>
  );
}
