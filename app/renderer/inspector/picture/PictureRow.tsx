import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useChosen } from '../chosen.ts';
import { BindButton } from '../variables/BindButton.tsx';

/** Which picture it shows. Another one comes by the menu, or from a variable. */
export function PictureRow() {
  const { selection } = useChosen();
  const source = selection.element?.getAttribute('src');
  if (selection.tagName !== 'img' || !source) return null;
  const name = /[^/?#]*(?=$|[?#])/.exec(source.startsWith('data:') ? '' : source)?.[0];
  return (
    <PropertyRow name="Picture" own>
      <span className="min-w-0 flex-1 truncate text-ink-2">{name || 'Drawn in the film'}</span>
      <BindButton binding="src" />
    </PropertyRow>
  );
}
