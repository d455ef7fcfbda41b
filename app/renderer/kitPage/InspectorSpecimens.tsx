/*
 * Draws a sample property inspector in two folding groups, with a colour wheel, swatches and
 * finding rows beside them. Values live in local state and are handed back down as props, so two
 * controls given the same state and setter stay in step: the slider and number field for size, the
 * same pair for opacity, and the wheel and swatches for colour. The font lists are filtered during
 * render from the current search text. Position, blend and gesture recording have fixed values and
 * a handler that does nothing, so they show one state whatever is pressed.
 */
import { useState } from 'react';
import { ColorWheel } from '@vantora/kit/colour/ColorWheel.tsx';
import { Swatches } from '@vantora/kit/colour/Swatches.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { FontPicker } from '@vantora/kit/fonts/FontPicker.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FindingRow } from '@vantora/kit/inspector/FindingRow.tsx';
import { FlatToggle } from '@vantora/kit/inspector/FlatToggle.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { GestureRecordButton } from '@vantora/kit/inspector/GestureRecordButton.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { Section } from './Specimens.tsx';

/**
 * Fills handler props whose control has no state behind it here. The value passed beside it is a
 * constant, so an edit leaves that constant as it was.
 */
const nothing = () => {};
/**
 * Built once when the module loads, so typing in the search filters this same array instead of
 * rebuilding it. Names run from "Sample 1" to "Sample 400", and every entry shares one face, so
 * the list is long without asking for 400 different fonts.
 */
const google = Array.from({ length: 400 }, (_, index) => ({ family: `Sample ${index + 1}`, face: 'Archivo Variable' }));

/**
 * Ignores case and the spaces around the search text, though not spaces inside it. An empty or
 * blank search trims to an empty string, which every name includes, so the full lists show. Typing
 * " SAMPLE 12 " keeps 11 of the 400 names: Sample 12 and Sample 120 to Sample 129.
 */
const matches = (name: string, search: string) => name.toLowerCase().includes(search.trim().toLowerCase());

export function InspectorSpecimens() {
  // Starts at 84 while the row's reset sets 64, so a reset makes a visible change from the first
  // render. The slider writes here on preview as well as on commit, which lets the number field
  // follow a drag. Opacity below has no preview handler and changes on commit alone.
  const [size, setSize] = useState(84);
  const [opacity, setOpacity] = useState(100);
  // The explicit union is needed because a bare 'left' would be inferred as string. The three
  // option values below must stay within it.
  const [align, setAlign] = useState<'left' | 'center' | 'right'>('left');
  const [loop, setLoop] = useState(true);
  // Spelled like the Mint option's value, so wheel and swatches start on the same colour. The
  // wheel may set a colour that none of the three options holds.
  const [color, setColor] = useState('#3CE6AC');
  const [family, setFamily] = useState('Archivo Variable');
  // Kept apart from the chosen family: picking a font sets the family and leaves the search text,
  // and so the filtered lists, untouched by this component.
  const [search, setSearch] = useState('');
  return (
    <Section title="Inspector" words="A name in full ink is set by hand; a grey one follows the default.">
      <div className="grid grid-cols-2 gap-5">
        <FoldingSection title="Text">
          <PropertyRow name="Font" own>
            <FontPicker
              family={family}
              search={search}
              onSearch={setSearch}
              project={['Archivo Variable', 'Red Hat Mono Variable'].filter((name) => matches(name, search))}
              maker={[]}
              google={google.filter((font) => matches(font.family, search))}
              googleLoading={false}
              loadPreview={nothing}
              onPick={setFamily}
            />
          </PropertyRow>
          <PropertyRow name="Size" own onReset={() => setSize(64)}>
            <Slider label="Size" min={8} max={140} value={size} onPreview={setSize} onCommit={setSize} />
            <NumberField label="Size" showLabel={false} className="w-[52px]" value={size} onCommit={setSize} />
          </PropertyRow>
          <PropertyRow name="Align">
            <Segmented
              label="Align"
              className="h-[26px] flex-1"
              value={align}
              onChange={setAlign}
              options={[
                { value: 'left', label: 'Left', icon: <Icon name="alignLeft" size={15} /> },
                { value: 'center', label: 'Centre', icon: <Icon name="alignCenter" size={15} /> },
                { value: 'right', label: 'Right', icon: <Icon name="alignRight" size={15} /> },
              ]}
            />
          </PropertyRow>
          <FlatToggle label="Loop" checked={loop} onChange={setLoop} />
        </FoldingSection>
        <FoldingSection title="Place">
          <PropertyRow name="Position" own>
            <NumberField label="X" className="flex-1" value={161} onCommit={nothing} />
            <NumberField label="Y" className="flex-1" value={140} onCommit={nothing} />
          </PropertyRow>
          <PropertyRow name="Opacity">
            <Slider label="Opacity" min={0} max={100} value={opacity} onCommit={setOpacity} />
            <NumberField
              label="Opacity"
              showLabel={false}
              className="w-[52px]"
              unit="%"
              min={0}
              max={100}
              value={opacity}
              onCommit={setOpacity}
            />
          </PropertyRow>
          <PropertyRow name="Blend">
            <Select
              label="Blend"
              size="tool"
              className="flex-1"
              value="normal"
              options={[
                { value: 'normal', label: 'Normal' },
                { value: 'screen', label: 'Screen' },
              ]}
              onChange={nothing}
            />
          </PropertyRow>
          <GestureRecordButton recording={false} combo="r" onToggle={nothing} />
        </FoldingSection>
        <ColorWheel color={color} onChange={setColor} />
        <div className="flex flex-col gap-3">
          <Swatches
            label="Accent"
            value={color}
            onChange={setColor}
            options={[
              { value: '#3CE6AC', label: 'Mint', color: '#3CE6AC' },
              { value: '#62D2F2', label: 'Lagoon', color: '#62D2F2' },
              { value: '#FF9D66', label: 'Sunset', color: '#FF9D66' },
            ]}
          />
          <div>
            <FindingRow
              tone="error"
              finding={{ message: 'The film never ends.', file: 'index.html', fixHint: 'Give the root a duration.' }}
            />
            <FindingRow tone="warning" finding={{ message: 'Two clips share a name.' }} />
          </div>
        </div>
      </div>
    </Section>
  );
}
