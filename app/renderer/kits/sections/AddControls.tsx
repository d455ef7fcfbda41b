/*
 * Shows the plus button of a section and decides by category what a press leads to: a popover with
 * a form for colours, text styles and audio, a menu for logos, and a direct add call for the rest.
 * The forms keep their own field state and hand a finished add call to AddForm, which runs it on
 * submit. When that call resolves to true, the done callback passed down from AddPopover closes
 * the popover; otherwise the form stays open with what was typed. The busy flag of the kits store
 * disables the plus and holds submits back.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useState, type ComponentProps, type ReactNode } from 'react';
import { hexOf } from '../colour.ts';
import { addFile, addFont, addItem, choosesFiles } from '../kitEdits.ts';
import { colorJobs } from '../kitRecord.ts';
import { useKits } from '../kitStore.ts';

/**
 * The role doubles as the React key of the menu item, so it has to differ between entries; the
 * kind may repeat, as 'wordmark' does.
 */
const markKinds = [
  { label: 'Add a logo', kind: 'wordmark', role: 'logo' },
  { label: 'Add an icon', kind: 'symbol', role: 'icon' },
  { label: 'Add a logo for dark grounds', kind: 'wordmark', role: 'reversed' },
];

/**
 * The keys are also the type of the category prop, so a section can show the plus only once it has
 * a label here.
 */
const words = {
  colors: 'Add a colour',
  type: 'Add a text style',
  audio: 'Add audio',
  assets: 'Add a file',
  surfaces: 'Add a screenshot',
  fonts: 'Add a font file',
  marks: 'Add a logo',
};

/** What can be put into a section, behind the plus beside its name. */
export function KitAddControls({ category }: { category: keyof typeof words }) {
  const busy = useKits((kits) => kits.busy);
  const label = words[category];
  // A function, so that each use can add its own props: popups take the bare button as their
  // trigger, direct adds pass an onClick. The extra props are spread last and win over the
  // defaults, disabled included.
  const plus = (more: Partial<ComponentProps<typeof IconButton>> = {}) => (
    <IconButton label={label} size="tool" disabled={busy} {...more}>
      <Icon name="plus" size={15} />
    </IconButton>
  );
  // Colours and text styles are typed in and need no file, so both are settled before the check
  // that hides the plus where no file can be chosen.
  if (category === 'colors') return <AddPopover plus={plus()}>{(done) => <AddColorForm onDone={done} />}</AddPopover>;
  if (category === 'type') return <AddPopover plus={plus()}>{(done) => <AddTypeForm onDone={done} />}</AddPopover>;
  // The person chooses the file, which only the app's own window can ask for.
  if (!choosesFiles()) return null;
  if (category === 'audio') return <AddPopover plus={plus()}>{(done) => <AddAudioForm onDone={done} />}</AddPopover>;
  if (category === 'fonts') return plus({ onClick: () => void addFont() });
  // Only assets and surfaces get this far; both go straight to addFile with nothing but their
  // category.
  if (category !== 'marks') return plus({ onClick: () => void addFile({ category }) });
  return (
    <DropdownMenu align="end" trigger={plus()}>
      {markKinds.map(({ kind, label: name, role }) => (
        <MenuItem key={role} onClick={() => void addFile({ category, kind, role })}>
          {name}
        </MenuItem>
      ))}
    </DropdownMenu>
  );
}

function AddPopover({
  children,
  plus,
}: {
  plus: ComponentProps<typeof Popover>['trigger'];
  /**
   * Gets a callback that closes the popover, for the form to call once its item is in.
   */
  children: (done: () => void) => ReactNode;
}) {
  const [isOpen, setOpen] = useState(false);
  return (
    <Popover open={isOpen} onOpenChange={setOpen} align="end" className="w-64" trigger={plus}>
      {children(() => setOpen(false))}
    </Popover>
  );
}

interface AddFormProps {
  /** It is in the kit. */
  onDone: () => void;
}

interface FormProps {
  children: ReactNode;
  act: string;
  ready: boolean;
  /**
   * Resolves to true when the item was added; undefined leaves the form open for another try.
   */
  add: () => Promise<true | undefined>;
  onDone: () => void;
}

/**
 * The button is disabled until the fields are ready, and shows the busy state while the store is
 * busy.
 */
function AddForm({ act, add, children, onDone, ready }: FormProps) {
  const busy = useKits((kits) => kits.busy);
  return (
    <form
      className="grid gap-2.5"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // Both conditions are tested again here, so a submit that reaches the form by another way
        // than the button adds nothing twice.
        if (ready && !busy) void add().then((isThere) => isThere && onDone());
      }}
    >
      {children}
      <Button type="submit" kind="solid" busy={busy} disabled={!ready} className="justify-self-end">
        {act}
      </Button>
    </form>
  );
}

function AddColorForm({ onDone }: AddFormProps) {
  const [name, setName] = useState('');
  const [value, setValue] = useState('');
  const [role, setRole] = useState('');
  // Null as long as the text is no colour; the form is not ready until then, so a null hex never
  // reaches addItem.
  const hex = hexOf(value);
  // A name of blanks falls back to the hex, so a colour typed as #1D3B53 without a name is called
  // by its own value. The role is left out altogether when no job was picked.
  const fields = { category: 'colors', name: name.trim() || hex, hex, ...(role && { role }) };
  return (
    <AddForm act="Add a colour" ready={hex !== null} add={() => addItem(fields)} onDone={onDone}>
      <Field
        label="Value"
        placeholder="#1D3B53"
        spellCheck={false}
        value={value}
        onChange={({ currentTarget }) => setValue(currentTarget.value)}
        suffix={
          hex && (
            <i
              className="block size-4 rounded-full inset-ring inset-ring-line-strong"
              style={{ backgroundColor: hex }}
            />
          )
        }
      />
      <Field
        label="Name (optional)"
        placeholder="Fjord"
        value={name}
        onChange={({ currentTarget }) => setName(currentTarget.value)}
      />
      <Select
        showLabel
        label="Job"
        placeholder="No job yet"
        value={role}
        options={Object.entries(colorJobs).map(([job, label]) => ({ value: job, label }))}
        onChange={setRole}
      />
    </AddForm>
  );
}

const textRoles = [
  { value: 'headline', label: 'Headline' },
  { value: 'body', label: 'Body' },
  { value: 'caption', label: 'Caption' },
];

function AddTypeForm({ onDone }: AddFormProps) {
  // Starts on a real option, so the role is set even if the select is never touched; the typeface
  // alone decides whether the form is ready.
  const [role, setRole] = useState('headline');
  const [family, setFamily] = useState('');
  const fields = { category: 'type', role, font_family: family.trim() };
  return (
    <AddForm act="Add a text style" ready={family.trim() !== ''} add={() => addItem(fields)} onDone={onDone}>
      <Select showLabel label="For" value={role} options={textRoles} onChange={setRole} />
      <Field
        label="Typeface"
        placeholder="Archivo"
        spellCheck={false}
        value={family}
        onChange={({ currentTarget }) => setFamily(currentTarget.value)}
      />
    </AddForm>
  );
}

function AddAudioForm({ onDone }: AddFormProps) {
  const [label, setLabel] = useState('');
  // The label is optional, so the form is ready from the start, and a label of blanks is not sent
  // at all.
  const name = label.trim();
  return (
    <AddForm
      act="Add audio"
      ready
      add={() => addFile({ category: 'audio', ...(name && { label: name }) })}
      onDone={onDone}
    >
      <Field
        label="Audio label (optional)"
        placeholder="Sting, bed, voice…"
        value={label}
        onChange={({ currentTarget }) => setLabel(currentTarget.value)}
      />
    </AddForm>
  );
}
