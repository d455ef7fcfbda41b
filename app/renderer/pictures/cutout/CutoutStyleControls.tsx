/*
 * Offers the looks of a cut-out as two toggles and a texture menu, without keeping the draft
 * itself. Every press or slide is sent up as a DraftChange, and the new draft comes back through
 * the props. Pointing at a texture sends a hover change, which previews it without choosing it; a
 * click sends a pick. Local state holds the loaded texture list and, in each tile, whether its
 * image failed to load.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useState, type ReactNode } from 'react';
import { StripButton } from '../editor/StripButton.tsx';
import { blends, type CutoutDraft, type DraftChange, type TextureEntry } from './cutoutStyles.ts';

/**
 * The draft is read-only here. Limits on the values and the effect of a change on other settings
 * are the business of changeCutout, not of these controls.
 */
interface CutoutStyleControlsProps {
  draft: CutoutDraft;
  change: (change: DraftChange) => void;
}

/**
 * Ready-made swatches; the "No tint" button is put before them as null, and the colour field
 * beside them takes other colours.
 */
const tints = ['#1d3b53', '#f2a65e', '#f4ead8'];

/** An outline, a shadow and a texture for what is cut out. */
export function CutoutStyleControls({ draft, change }: CutoutStyleControlsProps) {
  const { outline, shadow, texture } = draft;
  // An empty list until the first answer arrives, so the menu opens with no tiles rather than with
  // an error.
  const [textures, setTextures] = useState<readonly TextureEntry[] | 'failed'>([]);
  // This follows the chosen texture and not the hovered one, so the button's text stays put while
  // the pointer wanders over the tiles.
  const name = texture?.entry.name;
  return (
    <div data-cutout-style-controls className="flex items-center gap-0.5">
      <StripButton on={outline} onClick={() => change({ type: 'outline', on: !outline })}>
        Outline
      </StripButton>
      <StripButton on={shadow} onClick={() => change({ type: 'shadow', on: !shadow })}>
        Shadow
      </StripButton>
      <Popover
        side="top"
        aria-label="Texture"
        className="w-[258px]"
        onOpenChange={(open) => {
          // Closing clears the hover. A menu can close with the pointer still over a tile, and the
          // preview would otherwise keep showing a texture nobody picked.
          if (!open) return change({ type: 'hover', entry: null });
          // The list is fetched again at each opening, which is why closing and reopening is a
          // real retry: a later success replaces 'failed'.
          desktop.textures.list().then(setTextures, () => setTextures('failed'));
        }}
        trigger={
          <Button
            size="tool"
            aria-label={name ? `Texture: ${name}` : 'Texture'}
            className={`rounded-control! font-medium ${name ? 'bg-chosen' : 'text-ink-2'}`}
          >
            {name ?? 'Texture'}
            <Icon name="chevronDown" size={12} />
          </Button>
        }
      >
        {textures === 'failed' ? (
          <p role="alert">Couldn't load the textures. Close this and try again.</p>
        ) : (
          <>
            <div className="mb-1.5 grid grid-cols-5 gap-1.5">
              {textures.map((entry) => (
                <TextureTile
                  key={entry.id}
                  entry={entry}
                  chosen={entry.id === texture?.entry.id}
                  onHover={(on) => change({ type: 'hover', entry: on ? entry : null })}
                  onPick={() => change({ type: 'pick', entry })}
                />
              ))}
            </div>
            {texture && <TextureRows texture={texture} change={change} />}
          </>
        )}
      </Popover>
    </div>
  );
}

interface TextureTileProps {
  entry: TextureEntry;
  chosen: boolean;
  /**
   * True when the pointer or the keyboard focus arrives, false when it goes, so a texture can be
   * previewed without a mouse.
   */
  onHover: (on: boolean) => void;
  /**
   * Picking the texture that is already chosen takes it off again, as changeCutout handles it.
   */
  onPick: () => void;
}

function TextureTile({ entry: { name, picture }, chosen, onHover, onPick }: TextureTileProps) {
  // Once the image fails, the tile shows the texture's name instead and can still be picked.
  const [failed, setFailed] = useState(false);
  return (
    <button
      type="button"
      aria-label={name}
      aria-pressed={chosen}
      title={name}
      onPointerEnter={() => onHover(true)}
      onPointerLeave={() => onHover(false)}
      onFocus={() => onHover(true)}
      onBlur={() => onHover(false)}
      onClick={onPick}
      className="grid h-11 place-items-center overflow-hidden rounded-control bg-sunk text-micro aria-pressed:outline-2 aria-pressed:outline-offset-[1.5px] aria-pressed:outline-focus"
    >
      {failed ? name : <img alt="" src={picture} onError={() => setFailed(true)} className="size-full object-cover" />}
    </button>
  );
}

/**
 * Settings of the chosen texture, shown only while there is one. Of the blends on offer, 'screen'
 * alone disables the tint controls; the tint itself stays in the draft and its controls come back
 * with another blend. A blend's label is made from its value, so 'soft-light' reads "Soft light".
 */
function TextureRows({
  texture: { strength, scale, blend, tint },
  change,
}: Pick<CutoutStyleControlsProps, 'change'> & { texture: NonNullable<CutoutDraft['texture']> }) {
  // Builds a slider row for a value kept as a fraction but shown in percent: a strength of 0.45
  // stands at 45, and sliding to 50 sends 0.5. The ranges passed below, 0 to 100 and 25 to 400,
  // match the limits of 0 to 1 and 0.25 to 4 in changeCutout, so change them together.
  const slid = (type: 'strength' | 'scale', label: string, value: number, min: number, max: number) => {
    // Used for preview and commit alike, so the draft follows the thumb while it is still being
    // dragged.
    const set = (percent: number) => change({ type, value: percent / 100 });
    const percent = Math.round(value * 100);
    return (
      <Row label={label}>
        <Slider label={label} value={percent} min={min} max={max} step={5} onPreview={set} onCommit={set} />
        <span className="figures w-10 text-right">{percent}%</span>
      </Row>
    );
  };
  // Only what is laid over by multiplying lets a colour through.
  const takesTint = blend === 'multiply' || blend === 'normal' || blend === 'soft-light' || blend === 'overlay';
  return (
    <>
      {slid('strength', 'Strength', strength, 0, 100)}
      {slid('scale', 'Scale', scale, 25, 400)}
      <Row label="Blend">
        <Select
          label="Blend"
          size="tool"
          className="min-w-0 flex-1"
          value={blend}
          options={blends.map((value) => ({
            value,
            label: `${value[0]!.toUpperCase()}${value.slice(1).replace('-', ' ')}`,
          }))}
          onChange={(chosen) => change({ type: 'blend', blend: chosen })}
        />
      </Row>
      <Row label="Tint">
        <div role="radiogroup" aria-label="Tint" className="flex items-center gap-2.5">
          {[null, ...tints].map((colour) => (
            <button
              key={colour}
              type="button"
              role="radio"
              aria-label={colour ? `Tint ${colour}` : 'No tint'}
              aria-checked={tint === colour}
              disabled={!takesTint}
              onClick={() => change({ type: 'tint', tint: colour })}
              className="grid size-4 place-items-center rounded-full inset-ring inset-ring-line-control aria-checked:outline-[1.5px] aria-checked:outline-offset-2 aria-checked:outline-ink disabled:opacity-40"
              style={{ background: colour ?? undefined }}
            >
              {colour === null && <i className="h-3 w-[1.5px] rotate-45 bg-failed" />}
            </button>
          ))}
          <input
            type="color"
            aria-label="Any tint"
            title="Any tint"
            disabled={!takesTint}
            value={tint ?? '#ffffff'}
            onChange={({ currentTarget }) => change({ type: 'tint', tint: currentTarget.value })}
            className="size-5 flex-none rounded-full bg-transparent disabled:opacity-40"
          />
        </div>
      </Row>
    </>
  );
}

/**
 * The label has a fixed width so that the controls of all rows start at the same place.
 */
const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="flex h-7 items-center gap-2">
    <span className="w-[54px] flex-none text-ink-2">{label}</span>
    {children}
  </div>
);
