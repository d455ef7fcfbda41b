/*
 * Lists what the effect chain of a sound is made of and lets an entry be switched, opened, tuned
 * or removed. readChain turns the owner's text into nodes, and chainGroups gathers them into
 * entries that hold the positions of their nodes in the full chain. A change builds a new node
 * list from those positions, textOf makes it text, and then show hands it to the owner as a
 * preview or save writes it. Saving also runs lanesFor, so the automation of removed effects goes
 * in the same step. Component state holds only which entry is open; the rest is read from the
 * owner at each render.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { readAutomationTarget, readLanes } from '@vantora/core/lanes/automation.ts';
import {
  freshNodeId,
  normalizeEffectParams,
  readChain,
  readEqBands,
  type EffectNode,
} from '@vantora/core/lanes/effectChain.ts';
import { EFFECT_TYPES, type EffectType } from '@vantora/core/lanes/effectTypes.data.ts';
import { whyUnreadable } from '@vantora/core/lanes/unreadableSound.ts';
import { chainWithVoice, VOICE_PRESETS, voiceOf } from '@vantora/core/lanes/voicePresets.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { evenOutLevels } from '../../studio/media/makeRoom.ts';
import { useChosen } from '../chosen.ts';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import { chainGroups, type ChainGroup } from './chainGroups.ts';
import { EffectParams } from './EffectParams.tsx';
import { EFFECT_WORDS } from './effectWords.data.ts';
import { LaneMark } from './LaneMark.tsx';
import { soundOfClip, type SoundOwner } from './soundOwner.ts';

/**
 * Flattens the sections of presets into one map from id to preset, so that a label can be found
 * without knowing its section. Should two sections share an id, the later preset stays.
 */
const voices = new Map(Object.values(VOICE_PRESETS).flatMap((section) => Object.entries(section)));

/**
 * Serves both as React key and as the value of `opened`. A node without an id falls back to its
 * position, so the one at index 2 gets "2", and that key changes when effects before it come or
 * go.
 */
const keyOfGroup = (group: ChainGroup) =>
  group.kind === 'node' ? (group.nodeId ?? String(group.index)) : group.kind === 'eq' ? group.eqId : group.preset;

/** Those of the chosen clip. */
export function EffectsSection() {
  const film = useFilm();
  const { clip } = useChosen();
  return clip && <Effects owner={soundOfClip(film, clip)} onEvenOut={() => void evenOutLevels(film, clip)} />;
}

/** What a sound passes through, in that order. A change is heard while the hand moves, and written when it lets go. */
export function Effects({ owner, onEvenOut }: { owner: SoundOwner; onEvenOut?: () => void }) {
  const { refused } = useChosen();
  // One key, not a set: opening a group closes the one that was open.
  const [opened, setOpened] = useState<string>();
  const { nodes } = readChain(owner.fxChain);
  // Nodes with `fromCarve` get no group but stay in `nodes`, and the positions in `at` count them.
  // Edits must therefore start from `nodes`; a list built from the groups would drop what makes
  // room for a voice.
  const groups = chainGroups(nodes);
  const disabled = refused !== null || owner.isLocked;
  // A chain without nodes becomes null, not JSON with an empty list.
  const textOf = (next: readonly EffectNode[]) =>
    next.length > 0 ? JSON.stringify({ version: 1, nodes: next }) : null;
  const show = (next: readonly EffectNode[]) => owner.show(names.effects, textOf(next));
  // Effects and automation go into one save call, so that they change together. lanesFor gets the
  // new text, not `owner.fxChain`, because it has to judge the lanes by the chain that is about to
  // be written.
  const save = (text: string | null, label: string) =>
    void owner.save({ [names.effects]: text, ...lanesFor(owner, text) }, `${label} of ${owner.label}`);
  // Picks nodes by position, since a node may lack an id. Other nodes are passed on as the same
  // objects, and `nodes` itself is not altered.
  const changed = (at: readonly number[], change: (node: EffectNode) => EffectNode) =>
    nodes.map((node, place) => (at.includes(place) ? change(node) : node));

  function add(type: EffectType) {
    trackPanelControl('button', `Add ${type}`);
    // Gets the whole chain, hidden nodes included, so that the new id can be told apart from those
    // in use.
    const id = freshNodeId({ version: 1, nodes }, type);
    const node: EffectNode = { type, id, enabled: true, params: normalizeEffectParams(type, {}) };
    save(textOf([...nodes, node]), EFFECT_WORDS[type].label);
    // Works because a node from this menu belongs to no preset or equaliser: its group is of kind
    // 'node', and keyOfGroup returns this very id.
    setOpened(id);
  }

  return (
    <FoldingSection
      title="Effects"
      summary={groups.length > 0 ? groups.map((group) => nameOf(group, nodes)).join(', ') : 'None'}
      accessory={
        <DropdownMenu
          align="end"
          trigger={
            <IconButton size="tool" label="Add an effect" blocked={refused} disabled={disabled}>
              <Icon name="plus" size={15} />
            </IconButton>
          }
        >
          <MenuGroup label="One effect">
            {(Object.keys(EFFECT_TYPES) as EffectType[]).map((type) => (
              <MenuItem key={type} onClick={() => add(type)}>
                {EFFECT_WORDS[type].label}
              </MenuItem>
            ))}
          </MenuGroup>
          {onEvenOut && (
            <MenuGroup label="From loud to soft">
              <MenuItem
                onClick={() => {
                  trackPanelControl('button', 'Even out levels');
                  onEvenOut();
                }}
              >
                Even out levels
              </MenuItem>
            </MenuGroup>
          )}
          <MenuGroup label="A voice">
            {[...voices].map(([id, { label }]) => (
              <MenuItem
                key={id}
                shortcut={voiceOf(owner.fxChain) === id ? '✓' : undefined}
                onClick={() => {
                  trackPanelControl('button', `Apply ${label}`);
                  // chainWithVoice already gives the text of a whole chain, so textOf is not
                  // needed. lanesFor still runs on it and drops lanes of a preset that the new
                  // chain no longer has.
                  save(chainWithVoice(owner.fxChain, id), `Voice preset`);
                }}
              >
                {label}
              </MenuItem>
            ))}
          </MenuGroup>
        </DropdownMenu>
      }
    >
      {groups.length === 0 && (
        <p className="text-ink-3">{whyUnreadable(names.effects, owner.fxChain) ?? 'It sounds as it was recorded.'}</p>
      )}
      {groups.map((group) => {
        const key = keyOfGroup(group);
        const name = nameOf(group, nodes);
        // `at` points into the full chain, so the lookup must use `nodes`. The strength slider
        // reads the first of these nodes but writes `presetAmount` to all of them; a missing
        // amount counts as 1, shown as 100%.
        const own = group.at.map((at) => nodes[at]!);
        // One enabled node is enough to show the group as on. The switch then sets all of its
        // nodes alike: with one of three enabled it shows on, and a press turns all three off.
        const isOn = own.some(({ enabled }) => enabled);
        const isOpen = opened === key;
        return (
          <div key={key} data-effect-group={key}>
            <div className="group/effect flex min-h-7 items-center gap-2">
              <Switch
                label={name}
                checked={isOn}
                disabled={disabled}
                onTrack={() => trackPanelControl('toggle', 'bypass')}
                onCommit={(enabled) =>
                  save(textOf(changed(group.at, (node) => ({ ...node, enabled }))), `${name} ${enabled ? 'on' : 'off'}`)
                }
              />
              <button
                type="button"
                aria-expanded={isOpen}
                className="flex h-tool min-w-0 flex-1 items-center justify-between gap-2 rounded-control text-left"
                onClick={() => setOpened(isOpen ? undefined : key)}
              >
                <span className={isOn ? 'truncate font-strong' : 'truncate text-ink-3'}>{name}</span>
                <span className="figures flex-none text-ink-3">
                  {isOn ? !isOpen && (group.kind === 'eq' ? bandWords(nodes, group.eqId) : valueOf(own)) : 'Off'}
                </span>
              </button>
              <IconButton
                size="mini"
                label={`Remove ${name}`}
                blocked={refused}
                disabled={disabled}
                className="not-focus-visible:opacity-0 group-hover/effect:opacity-100"
                onClick={() => {
                  trackPanelControl('button', 'Remove effect');
                  // Removes by position, so a preset or an equaliser goes with all its nodes at
                  // once, even where other effects stand between them.
                  save(textOf(nodes.filter((_, at) => !group.at.includes(at))), `No ${name}`);
                }}
              >
                <Icon name="close" size={13} />
              </IconButton>
            </div>
            {isOpen && group.kind === 'preset' && (
              <FlatSlider
                label="Strength"
                unit="%"
                min={0}
                max={100}
                limits={{ min: 0, max: 100 }}
                value={Math.round((own[0]!.presetAmount ?? 1) * 100)}
                own={(own[0]!.presetAmount ?? 1) < 1}
                mark={<LaneMark owner={owner} target={`preset:${group.preset}`} label="Strength" start={1} />}
                disabled={disabled || !isOn}
                onPreview={(percent) => show(changed(group.at, (node) => ({ ...node, presetAmount: percent / 100 })))}
                onCommit={(percent) =>
                  save(textOf(changed(group.at, (node) => ({ ...node, presetAmount: percent / 100 }))), name)
                }
              />
            )}
            {isOpen &&
              group.kind !== 'preset' &&
              group.at.map((at) => (
                <div key={at}>
                  {group.kind === 'eq' && <p className="mt-1 font-strong">{labelOf(nodes[at]!)}</p>}
                  <EffectParams
                    owner={owner}
                    node={nodes[at]!}
                    disabled={disabled || !nodes[at]!.enabled}
                    onPreview={(params) => show(changed([at], (node) => ({ ...node, params })))}
                    onCommit={(params) => save(textOf(changed([at], (node) => ({ ...node, params }))), name)}
                  />
                </div>
              ))}
          </div>
        );
      })}
    </FoldingSection>
  );
}

function nameOf(group: ChainGroup, nodes: readonly EffectNode[]): string {
  // A group has at least one position, because groupOf finds the node that it was called for.
  const first = nodes[group.at[0]!]!;
  // A preset that `voices` does not know is shown by its id.
  if (group.kind === 'preset') return voices.get(group.preset)?.label ?? group.preset;
  return group.kind === 'eq' ? 'Equaliser' : labelOf(first);
}

const labelOf = ({ label, type }: EffectNode) => label ?? EFFECT_WORDS[type].label;

function valueOf([first, ...others]: readonly EffectNode[]): string {
  // One number can't speak for several nodes, so a preset made of more than one shows no value.
  if (!first || others.length > 0) return '';
  const { primary } = EFFECT_WORDS[first.type];
  // The unit comes from the parameter's definition, and not all definitions have one, hence the
  // `in` test below.
  const unit = EFFECT_TYPES[first.type].params.find(({ key }) => key === primary);
  return `${first.params[primary]} ${unit && 'unit' in unit ? unit.unit : ''}`;
}

/** What an equaliser makes louder and softer. */
function bandWords(nodes: EffectNode[], eq: string): string {
  // Bands at 0 change nothing and are left out; an equaliser with all bands at 0 gives an empty
  // text.
  const bands = readEqBands({ version: 1, nodes }, eq).filter(({ gain }) => gain !== 0);
  // A band may be named after an effect type and then gets its everyday word, so "lowshelf" reads
  // "Bass". Other names are shown as they are.
  const called = (name: string) => (name in EFFECT_WORDS ? EFFECT_WORDS[name as EffectType].label : name);
  // The sign is written by hand, so the number loses its own: gains of 3 and -2.5 become "+3" and
  // "−2.5".
  return bands.map(({ gain, name }) => `${called(name)} ${gain > 0 ? '+' : '−'}${Math.abs(gain)}`).join(', ');
}

/** Lanes of effects that the chain has no more go with them: another one may get their id. */
function lanesFor({ automation }: SoundOwner, chain: string | null): Record<string, string | null> {
  const { nodes } = readChain(chain);
  const all = readLanes(automation);
  // Keeps a lane unless it is tied to a preset or node that is gone. Targets of another kind, and
  // those that can't be read, stay.
  const lanes = all.filter((lane) => {
    const target = readAutomationTarget(lane.target);
    // Preset lanes belong to the preset as a whole, so one remaining node of it keeps the lane.
    if (target?.kind === 'preset') return nodes.some(({ fromPreset }) => fromPreset === target.preset);
    return target?.kind !== 'node' || nodes.some(({ id }) => id === target.node);
  });
  // With nothing dropped, the automation key is left out of the save and the existing text stays
  // as it was written. When no lane remains, the value is null.
  if (lanes.length === all.length) return {};
  return { [names.automation]: lanes.length > 0 ? JSON.stringify({ version: 1, lanes }) : null };
}
