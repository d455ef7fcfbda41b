/*
 * Lays out the kit's controls in their states on one page, for looking at and trying.
 * ControlSpecimens draws the grid of buttons, then Choosing, Fields and Popups follow in that
 * order. Some controls are live, with a state that their own change writes; others stand still,
 * with a fixed value and a handler that does nothing. Hover, press and focus are asked for with
 * data-preview-state, so they can be seen side by side without a pointer.
 */
import { useState } from 'react';
import { Button, type ButtonKind } from '@vantora/kit/controls/Button.tsx';
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { useDismissOnOutside } from '@vantora/kit/surfaces/useDismissOnOutside.ts';
import { Section, Specimen, Thirds } from './Specimens.tsx';

/**
 * For specimens that must keep their look: with this as handler the fixed value beside it stays,
 * so the switch called Hovered is off however often it is pressed.
 */
const nothing = () => {};
const longWords =
  'The ferry leaves at six-forty every morning, and there is always a light on for it, whatever the weather does to the pier.';
/**
 * The four columns after the name: the empty object is rest, then come hover, press and focus.
 * Buttons and icon buttons both run through it, and its order must match the headings in
 * ControlSpecimens. The place in the list serves as React key, which holds because the list is
 * fixed.
 */
const states = [
  {},
  { 'data-preview-state': 'hover' },
  { 'data-preview-state': 'press' },
  { 'data-preview-state': 'focus' },
] as const;
/**
 * Kind, name of the row, words, and words while busy. The last may differ from the words, as
 * Import turns to Importing, or stay the same, as with Export. The kind is also the row's key, so
 * it may stand here once.
 */
const buttons: [ButtonKind, string, string, string][] = [
  ['go', 'Go', 'Let’s go', 'Starting'],
  ['solid', 'Solid', 'Export', 'Export'],
  ['line', 'Line', 'Import', 'Importing'],
  ['plain', 'Plain', 'Cancel', 'Saving'],
  ['danger', 'Danger', 'Delete', 'Deleting'],
];

/**
 * The grid has seven columns, one of 52px and six equal ones, and cells fall into place by count
 * alone. A row of buttons gives a name, four from `states`, one blocked and one busy, which makes
 * seven; the icon row ends with one disabled and one on. A further entry in `states` would push
 * what follows out of its column unless a heading and another column come with it. The wrapper of
 * a row has `contents`, so that its children and not the wrapper are the cells.
 */
export function ControlSpecimens() {
  return (
    <>
      <Section title="Buttons" words="What acts is a pill. One green fill in a panel: the one that sets things going.">
        <div className="grid grid-cols-[52px_repeat(6,minmax(0,1fr))] items-center justify-items-start gap-2">
          {['', 'rest', 'hover', 'pressed', 'focus', 'disabled', 'busy'].map((state) => (
            <small key={state} className="text-micro text-ink-3">
              {state}
            </small>
          ))}
          {buttons.map(([kind, name, words, busyWords]) => (
            <div key={kind} className="contents">
              <span className="text-ink-2">{name}</span>
              {states.map((state, index) => (
                <Button key={index} kind={kind} {...state}>
                  {words}
                </Button>
              ))}
              <Button kind={kind} blocked="Nothing has changed yet">
                {words}
              </Button>
              <Button kind={kind} busy>
                {busyWords}
              </Button>
            </div>
          ))}
          <span className="text-ink-2">Icon</span>
          {states.map((state, index) => (
            <IconButton key={index} label="Cut" {...state}>
              <Icon name="scissors" />
            </IconButton>
          ))}
          <IconButton label="Cut" disabled>
            <Icon name="scissors" />
          </IconButton>
          <IconButton label="Cut" on>
            <Icon name="scissors" />
          </IconButton>
        </div>
      </Section>
      <Choosing />
      <Fields />
      <Popups />
    </>
  );
}

/**
 * Every kind of control here has at least one specimen that can be changed, wired as value in and
 * setter out; the ones beside it are fixed to show a state. The tabs switch no content, just which
 * of them is chosen. A checkbox also takes "some" in place of a boolean, for a mixed choice.
 */
function Choosing() {
  // The union matches the values of the options; `tab` and `ease` below are plain strings. The
  // three start on a value that their control offers.
  const [fit, setFit] = useState<'fit' | 'fill' | 'stretch'>('fit');
  const [tab, setTab] = useState('media');
  const [ease, setEase] = useState('out');
  // Shared by the switch Snap and the checkbox Captions: turning one off turns the other off as
  // well.
  const [on, setOn] = useState(true);
  const [level, setLevel] = useState(62);
  const [x, setX] = useState(412);
  const [scale, setScale] = useState(104);
  return (
    <Section title="Choosing" words="What holds a value has corners.">
      <Thirds>
        <Specimen name="Segmented">
          <Segmented
            label="Size"
            className="flex-1"
            value={fit}
            onChange={setFit}
            options={[
              { value: 'fit', label: 'Fit' },
              { value: 'fill', label: 'Fill', 'data-preview-state': 'hover' },
              { value: 'stretch', label: 'Stretch' },
            ]}
          />
        </Specimen>
        <Specimen name="Tabs">
          <TabList label="Shelf" value={tab} onChange={setTab}>
            <Tab value="media">Media</Tab>
            <Tab value="captions" data-preview-state="hover">
              Captions
            </Tab>
            <Tab value="layers">Layers</Tab>
          </TabList>
        </Specimen>
        <Specimen name="Select">
          <Select
            label="Ease"
            className="flex-1"
            value={ease}
            onChange={setEase}
            options={[
              { value: 'out', label: 'Ease out' },
              { value: 'in', label: 'Ease in' },
              { value: 'none', label: 'Linear' },
            ]}
          />
        </Specimen>
        <Specimen name="Switch: off, hover, on, focus, disabled">
          <Switch label="Off" checked={false} onCommit={nothing} />
          <Switch label="Hovered" checked={false} onCommit={nothing} data-preview-state="hover" />
          <Switch label="Snap" checked={on} onCommit={setOn} />
          <Switch label="Focused" checked onCommit={nothing} data-preview-state="focus" />
          <Switch label="Disabled" checked={false} onCommit={nothing} disabled />
        </Specimen>
        <Specimen name="Checkbox">
          <Checkbox label="Off" checked={false} onChange={nothing} />
          <Checkbox label="Hovered" checked={false} onChange={nothing} data-preview-state="hover" />
          <Checkbox label="Captions" checked={on} onChange={setOn} />
          <Checkbox label="Focused" checked onChange={nothing} data-preview-state="focus" />
          <Checkbox label="Disabled" checked={false} onChange={nothing} disabled />
          <Checkbox label="Some" checked="some" onChange={nothing} />
        </Specimen>
        <Specimen name="Slider: rest, hover, disabled">
          <Slider label="Volume" value={level} min={0} max={100} onCommit={setLevel} />
          <Slider label="Hovered" value={30} min={0} max={100} onCommit={nothing} data-preview-state="hover" />
          <Slider label="Disabled" value={48} min={0} max={100} onCommit={nothing} disabled />
        </Specimen>
        <Specimen name="Number: drag its name">
          <NumberField label="X" value={x} onCommit={setX} />
          <NumberField label="Y" value={96} onCommit={nothing} data-preview-state="hover" />
          <NumberField label="Scale" value={scale} unit="%" min={0} max={400} onCommit={setScale} />
        </Specimen>
      </Thirds>
    </Section>
  );
}

/**
 * No state is needed, since the fields get defaultValue and keep what is typed themselves. Hints
 * and the error are fixed words: 240 stands with the error about 1 to 120, and typing 60 doesn't
 * take it away, because nothing here checks the value.
 */
function Fields() {
  return (
    <Section title="Fields" words="The name stands above or left, never inside.">
      <Thirds>
        <Field aria-label="Search" icon={<Icon name="search" size={15} />} placeholder="Search" hint="Empty" />
        <Field aria-label="Hovered" defaultValue="harbour" hint="Hover" data-preview-state="hover" />
        <Field aria-label="Focused" defaultValue="harbour at" hint="Focus" data-preview-state="focus" />
        <Field aria-label="Rate" defaultValue="240" suffix="fps" error="Type a rate from 1 to 120." />
        <Field aria-label="Disabled" placeholder="Blank lets quality decide" hint="Disabled" disabled />
        <Field aria-label="Busy" defaultValue="Holm, winter cut" hint="Busy" busy />
      </Thirds>
    </Section>
  );
}

/**
 * The menu items have no handlers, and neither have the buttons of the dialog, so choosing one
 * does nothing beyond what the popup does by itself. The kit's popups get no `open` here, in
 * contrast to PlacedPanel, which holds that state itself. An item that can't be used is given its
 * reason in `blocked`.
 */
function Popups() {
  // Must be one of the option values of the Sort by menu. It lives outside the menu, so the choice
  // is still there when the menu is opened again.
  const [order, setOrder] = useState('opened');
  return (
    <Section title="Menus and hints" words="They grow from what was pressed, in 150 ms.">
      <div className="flex flex-wrap gap-2">
        <DropdownMenu aria-label="Project" trigger={<Button kind="line">Project menu</Button>}>
          <MenuItem icon={<Icon name="edit" />}>Rename</MenuItem>
          <MenuItem icon={<Icon name="copy" />} shortcut="⌘D">
            Duplicate
          </MenuItem>
          <Submenu icon={<Icon name="folder" />} label="Move to folder">
            <MenuItem>Films</MenuItem>
            <MenuItem>Drafts</MenuItem>
          </Submenu>
          <MenuSeparator />
          <MenuItem icon={<Icon name="undo" />} blocked="Nothing to undo">
            Undo last run
          </MenuItem>
          <MenuItem icon={<Icon name="trash" />} tone="danger">
            Move to Trash
          </MenuItem>
        </DropdownMenu>
        <DropdownMenu aria-label="Order" trigger={<Button kind="line">Sort by</Button>}>
          <MenuRadioGroup
            label="Sort by"
            value={order}
            onChange={setOrder}
            options={[
              { value: 'opened', label: 'Last opened' },
              { value: 'name', label: 'Name' },
              { value: 'created', label: 'Created' },
            ]}
          />
        </DropdownMenu>
        <Popover aria-label="Project details" arrow trigger={<Button kind="line">Details</Button>}>
          <b className="font-strong">Project details</b>
          <dl className="mt-2 grid grid-cols-[auto_1fr] gap-x-3 gap-y-[3px]">
            <dt className="text-ink-3">Folder</dt>
            <dd>Films, holm</dd>
            <dt className="text-ink-3">Size</dt>
            <dd className="figures">1.2 GB, 214 files</dd>
          </dl>
        </Popover>
        <Dialog
          trigger={<Button kind="line">Dialog</Button>}
          title="Move Side B to the Trash?"
          description="Its folder goes too. You can put it back from the Trash."
          actions={
            <>
              <Button size="home">Cancel</Button>
              <Button size="home" kind="danger">
                Move to Trash
              </Button>
            </>
          }
        />
        <ContextMenu
          aria-label="Clip"
          trigger={
            <span className="grid h-control place-items-center rounded-control bg-sunk px-3">Secondary click</span>
          }
        >
          <MenuItem shortcut="⌘C">Copy</MenuItem>
          <MenuItem shortcut="⌫">Delete</MenuItem>
        </ContextMenu>
        <PlacedPanel />
        <Tooltip lines={2} label={longWords}>
          <Button kind="line">Long hint</Button>
        </Tooltip>
      </div>
    </Section>
  );
}

/** A panel that a screen places itself: Escape closes the list of its select first, then the panel. */
function PlacedPanel() {
  // Held outside the body, which is mounted while this is true; so the dismiss hook runs just as
  // long as the panel is there.
  const [open, setOpen] = useState(false);
  return (
    <span className="relative">
      <Button kind="line" onClick={() => setOpen(true)}>
        Placed by hand
      </Button>
      {open && <PlacedPanelBody close={() => setOpen(false)} />}
    </span>
  );
}

/**
 * Hangs under the button: the relative span in PlacedPanel is what top-full and left-0 are
 * measured from, so the panel must stay inside it.
 */
function PlacedPanelBody({ close }: { close: () => void }) {
  const panel = useDismissOnOutside<HTMLDivElement>(close);
  // A string like the option values, where '1' is shown as 1x. It starts at 1 again on each
  // opening, since closing unmounts the body and its state goes with it.
  const [speed, setSpeed] = useState('1');
  return (
    <div
      ref={panel}
      className="absolute top-full left-0 z-(--layer-peek) mt-1.5 w-40 rounded-panel bg-raised p-3 shadow-pop"
    >
      <Select
        label="Speed"
        showLabel
        value={speed}
        onChange={setSpeed}
        options={['0.5', '1', '2'].map((value) => ({ value, label: `${value}x` }))}
      />
    </div>
  );
}
