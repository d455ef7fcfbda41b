import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { readTextStyle } from '../../studio/layers/textStyle.ts';
import { useChosen } from '../chosen.ts';
import { FlatSegmented } from '../rows/FlatSegmented.tsx';
import { FlatSelect } from '../rows/FlatSelect.tsx';

const weights = [100, 200, 300, 400, 500, 600, 700, 800, 900].map((weight) => ({
  value: String(weight),
  label: String(weight),
}));
const sides = [
  { value: 'left', label: 'Left', icon: <Icon name="alignLeft" size={15} /> },
  { value: 'center', label: 'Centre', icon: <Icon name="alignCenter" size={15} /> },
  { value: 'right', label: 'Right', icon: <Icon name="alignRight" size={15} /> },
];

/** How its words are set. */
export function TextSection() {
  const { edits } = useFilm();
  const { selection, refused } = useChosen();
  const { weight, align } = readTextStyle(selection.computedStyles);
  const row = { disabled: refused !== null };
  return (
    <FoldingSection title="Text">
      <FlatSelect
        {...row}
        label="Weight"
        value={weight}
        options={weights}
        own={'font-weight' in selection.inlineStyles}
        onChange={(chosen) => void edits.onSetStyle('font-weight', chosen)}
      />
      <FlatSegmented
        {...row}
        label="Align"
        value={{ start: 'left', end: 'right' }[align] ?? align}
        options={sides}
        own={'text-align' in selection.inlineStyles}
        onChange={(side) => void edits.onSetStyle('text-align', side)}
      />
    </FoldingSection>
  );
}
