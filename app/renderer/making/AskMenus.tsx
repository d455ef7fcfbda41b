/*
 * Draws the menus that choose what to make and how. KindMenu picks the kind, and SettingsMenu
 * shows the rows that fit the kind of the request it is given. Neither keeps the request: each
 * change builds a new one from ask and hands it to onChange, and the caller passes it back in to
 * be shown. Choice is the row they share for a list of values, with a price beside each where one
 * is asked for. Summary puts the present settings on the button that opens the menu.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import type { AvatarRequest, CreationKind, CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ComponentProps, ReactNode } from 'react';
import { defaultVideoModel, videoModels } from '@vantora/studio-contracts/making/videoModels.data.ts';
import { tesselCombination } from '@vantora/studio-contracts/making/videoOptions.ts';
import {
  imageModels,
  kindWords,
  lengthsFor,
  modelsFor,
  musicLengths,
  shapesFor,
  withModel,
  withVocals,
} from './asks.ts';
import { ChoicePrice, MakeBalance } from './MakePrice.tsx';
import { useAvatarModels } from './presenters/avatarModels.ts';

/** A voice is chosen, not set. */
type SetAsk = Exclude<CreationRequest, { kind: 'voice' }>;

/** A control of the bar's foot that opens a menu. */
export const MenuButton = ({ children, ...rest }: ComponentProps<'button'>) => (
  <button
    type="button"
    {...rest}
    className="flex h-tool min-w-0 items-center gap-1.5 rounded-control px-2 text-tool whitespace-nowrap hover:bg-hover active:bg-press"
  >
    {children}
    <Icon name="chevronDown" size={13} className="flex-none text-ink-3" />
  </button>
);

interface KindMenuProps {
  kind: CreationKind;
  kinds: readonly CreationKind[];
  onPick: (kind: CreationKind) => void;
  /** It shall be something that only an agent can make. */
  onAsk?: (() => void) | undefined;
}

/**
 * The entry for the agent is drawn only when onAsk is given. It picks no kind, so the chosen one
 * stays as it was.
 */
export function KindMenu({ kind, kinds, onAsk, onPick }: KindMenuProps) {
  const { icon, label } = kindWords[kind];
  return (
    <DropdownMenu
      aria-label="What to make"
      side="top"
      trigger={
        <MenuButton aria-label={`What to make: ${label}`}>
          <Icon name={icon} size={15} />
          {label}
        </MenuButton>
      }
    >
      <MenuRadioGroup
        value={kind}
        onChange={onPick}
        options={kinds.map((value) => ({ value, label: kindWords[value].label }))}
      />
      {onAsk && (
        <>
          <MenuSeparator />
          <MenuItem icon={<Icon name="terminal" />} onClick={onAsk}>
            Ask Zibbo instead
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  );
}

interface ChoiceProps<Value extends string | number> {
  label: string;
  value: Value | undefined;
  options: readonly { value: Value; label: string }[];
  onChange: (value: Value) => void;
  /** What would be asked for with it, where that changes the price. */
  priced?: (value: Value) => CreationRequest;
}

/**
 * The menu group works with text, so numbers are turned into strings for it and looked up among
 * the options on the way back: "8" finds the option whose value is 8, and onChange gets the
 * number. Two options must therefore not read the same as text, or the first would be taken for
 * both.
 */
function Choice<Value extends string | number>({ label, onChange, options, priced, value }: ChoiceProps<Value>) {
  // A value that is set but not among the options still shows, as its own text.
  return (
    <Submenu label={label} value={options.find((option) => option.value === value)?.label ?? String(value)}>
      <MenuRadioGroup
        value={String(value)}
        onChange={(chosen) => onChange(options.find((option) => String(option.value) === chosen)!.value)}
        options={options.map((option) => ({
          value: String(option.value),
          label: (
            <>
              {option.label}
              {priced && <ChoicePrice ask={priced(option.value)} />}
            </>
          ),
        }))}
      />
    </Submenu>
  );
}

/**
 * Puts the present length among those offered, so that it has a row to be marked even if it came
 * from elsewhere. Lengths 5 and 10 with now at 8 give "5 s", "8 s", "10 s". The Set drops a length
 * that is there already, and without a present one nothing is added.
 */
const inSeconds = (lengths: readonly Seconds[], now: Seconds | undefined) =>
  [...new Set([...lengths, ...(now === undefined ? [] : [now])])]
    .toSorted((one, other) => one - other)
    .map((value) => ({ value, label: `${value} s` }));
const counts = [1, 2, 3, 4].map((value) => ({ value, label: `${value} ${value === 1 ? 'picture' : 'pictures'}` }));
/**
 * Whole seconds from 1 to 15. SettingsMenu cuts them at still.most: with most at 6, the rows run
 * from 1 to 6, and a present length beyond that is added by inSeconds.
 */
const stills = Array.from({ length: 15 }, (_, at) => at + 1);

/**
 * The time on the timeline is no part of the request, so still brings its own value, limit and
 * onChange.
 */
interface SettingsMenuProps {
  ask: SetAsk;
  onChange: (ask: CreationRequest) => void;
  /** How long a picture stands in the film; absent where none is placed. */
  still?: { seconds: Seconds; most: Seconds; onChange: (seconds: Seconds) => void } | undefined;
}

/**
 * The checks of ask.kind choose the rows and also narrow the type, so each block may touch only
 * the fields of its own kind. Where a row has priced, that builds a request for a value without
 * setting it, to show a price before the choice. Sound counts as on unless generate_audio is
 * exactly false, so an unset value shows as ticked; Vocals is the reverse of instrumental, and the
 * lyrics field is there only with vocals.
 */
export function SettingsMenu({ ask, onChange, still }: SettingsMenuProps) {
  // Music has no shape: this is then false, and React draws nothing for it.
  const shape = ask.kind !== 'music' && (
    <Choice
      label="Shape"
      value={ask.aspect_ratio}
      options={shapesFor(ask)}
      onChange={(ratio) => onChange(withShape(ask, ratio))}
    />
  );
  return (
    <DropdownMenu
      aria-label="Settings"
      side="top"
      className="w-60"
      trigger={
        <MenuButton aria-label="Settings" title="Settings">
          <Summary ask={ask} still={still?.seconds} />
        </MenuButton>
      }
    >
      {shape}
      {ask.kind === 'image' && (
        <>
          <Choice
            label="How many"
            value={ask.num_images}
            options={counts}
            priced={(count) => ({ ...ask, num_images: count })}
            onChange={(count) => onChange({ ...ask, num_images: count })}
          />
          <Choice
            label="Quality"
            value={ask.model}
            options={imageModels}
            priced={(model) => ({ ...ask, model })}
            onChange={(model) => onChange({ ...ask, model })}
          />
          {still && (
            <Choice
              label="On the timeline"
              value={still.seconds}
              options={inSeconds(
                stills.filter((seconds) => seconds <= still.most),
                still.seconds,
              )}
              onChange={still.onChange}
            />
          )}
        </>
      )}
      {ask.kind === 'video' && (
        <>
          <Choice
            label="Length"
            value={ask.duration}
            options={inSeconds(lengthsFor(ask), ask.duration)}
            priced={(seconds) => ({ ...ask, duration: seconds })}
            onChange={(seconds) => onChange({ ...ask, duration: seconds })}
          />
          <Choice
            label="Quality"
            value={ask.resolution}
            options={videoModels[ask.model ?? defaultVideoModel].resolutions.map((value) => ({ value, label: value }))}
            priced={(resolution) => ({ ...ask, resolution })}
            onChange={(resolution) =>
              onChange({
                ...ask,
                resolution,
                ...(tesselCombination({ ...ask, resolution }) && { aspect_ratio: '16:9' }),
              })
            }
          />
          <Choice
            label="Model"
            value={ask.model}
            options={modelsFor(ask).map((value) => ({ value, label: videoModels[value].name }))}
            priced={(model) => withModel(ask, model)}
            onChange={(model) => onChange(withModel(ask, model))}
          />
          {ask.model === 'seedance-2.5' && (
            <CheckboxMenuItem
              checked={ask.generate_audio !== false}
              onCheckedChange={(sound: boolean) => onChange({ ...ask, generate_audio: sound })}
            >
              Sound
            </CheckboxMenuItem>
          )}
        </>
      )}
      {ask.kind === 'avatar' && <PresenterSettings ask={ask} onChange={onChange} />}
      {ask.kind === 'music' && (
        <>
          <Choice
            label="Length"
            value={ask.duration_seconds}
            options={inSeconds(musicLengths, ask.duration_seconds)}
            onChange={(seconds) => onChange({ ...ask, duration_seconds: seconds })}
          />
          <CheckboxMenuItem
            checked={!ask.instrumental}
            onCheckedChange={(vocals: boolean) => onChange(withVocals(ask, vocals))}
          >
            Vocals
          </CheckboxMenuItem>
          {!ask.instrumental && (
            <textarea
              aria-label="Lyrics"
              placeholder="Lyrics"
              rows={3}
              maxLength={3000}
              value={ask.lyrics ?? ''}
              onChange={({ currentTarget: { value } }) => onChange({ ...ask, lyrics: value || undefined })}
              // Letters choose rows of the menu otherwise.
              onKeyDown={(event) => event.key !== 'Escape' && event.stopPropagation()}
              className="m-1 w-[calc(100%-8px)] resize-none rounded-control bg-field px-2 py-1.5 text-read outline-none placeholder:text-ink-3"
            />
          )}
        </>
      )}
      <MakeBalance ask={ask} />
    </DropdownMenu>
  );
}

/**
 * An unticked background box is stored as undefined and not as false, and the tick shows only for
 * true. Both ways of leaving it unset therefore look the same.
 */
function PresenterSettings({ ask, onChange }: { ask: AvatarRequest; onChange: (ask: AvatarRequest) => void }) {
  return (
    <>
      <Choice
        label="Model"
        value={ask.engine}
        options={useAvatarModels().map(({ id, name }) => ({ value: id, label: name }))}
        priced={(engine) => ({ ...ask, engine })}
        onChange={(engine) => onChange({ ...ask, engine })}
      />
      <CheckboxMenuItem
        checked={ask.remove_background === true}
        onCheckedChange={(alone: boolean) => onChange({ ...ask, remove_background: alone || undefined })}
      >
        Without a background
      </CheckboxMenuItem>
    </>
  );
}

/** Some shapes are made only small. */
function withShape<Ask extends Exclude<SetAsk, { kind: 'music' }>>(ask: Ask, ratio: string): CreationRequest {
  // A copy, as ask belongs to the caller. The new shape is put in before the test below, which has
  // to judge the request as it would become.
  const shaped = { ...ask, aspect_ratio: ratio };
  // Other kinds, and videos whose shape and resolution don't meet the condition, go out with only
  // the shape changed.
  if (shaped.kind !== 'video' || !tesselCombination(shaped)) return shaped;
  // The shape just chosen stays and the resolution gives way, to the default of the model, or of
  // defaultVideoModel where none is set. The resolution row in SettingsMenu settles the same pair
  // the other way round: there the resolution stays and the shape becomes 16:9.
  return { ...shaped, resolution: videoModels[shaped.model ?? defaultVideoModel].defaultResolution };
}

/** What is set, in a few signs. */
function Summary({ ask, still }: { ask: SetAsk; still: Seconds | undefined }) {
  // Undefined if the set shape is not among those offered for this request; then both its icon and
  // its text are left out.
  const shape = ask.kind !== 'music' && shapesFor(ask).find(({ value }) => value === ask.aspect_ratio);
  // Filled in the order in which it is read. A picture request in 16:9 for three pictures, five
  // seconds each on the timeline, gives "16:9 · ×3 · 5 s". An avatar adds nothing beyond its
  // shape.
  const parts: ReactNode[] = [];
  if (shape) parts.push(shape.value);
  if (ask.kind === 'image') {
    // A missing count is taken as one, and one is not written.
    if ((ask.num_images ?? 1) > 1) parts.push(`×${ask.num_images}`);
    if (still !== undefined) parts.push(`${still} s`);
  }
  if (ask.kind === 'video') parts.push(`${ask.duration} s`, ask.resolution);
  if (ask.kind === 'music') {
    parts.push(`${ask.duration_seconds} s`);
    if (ask.instrumental) parts.push('Instrumental');
  }
  return (
    <>
      {shape && <Icon name={shape.icon} size={14} className="flex-none text-ink-2" />}
      <span className="figures truncate">{parts.join(' · ')}</span>
    </>
  );
}
