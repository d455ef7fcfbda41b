/*
 * Shows the toolbar under the picture, whose contents depend on the verb, the selection and
 * whether a fill exists. It reads the editor's store directly and calls the editor's own methods
 * for stepping, growing and erasing. View, brush and the held original belong to the parent and
 * are changed through callbacks, because the parent's picture and pointer layers need them too.
 * Until the store has a picture, a single waiting line stands in for the tools.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { canCycle, isEmpty } from '../selection/selection.ts';
import { fillOf, type Editor } from './createEditor.ts';
import { StripButton } from './StripButton.tsx';

/**
 * How the hand marks the picture. The parent holds it, and both this strip and the keyboard change
 * it.
 */
export interface Brush {
  on: boolean;
  /**
   * 'keep' adds what is painted over and 'erase' takes it away.
   */
  mode: 'keep' | 'erase';
  /** Its radius on the screen, in pixels. */
  size: number;
}

/**
 * Limits of the brush radius. They are spread into the slider as its min and max, and the editor's
 * keys for a smaller or larger brush stop at the same values.
 */
export const BRUSH_SIZES = { min: 4, max: 120 };

interface EditorStripProps {
  editor: Editor;
  view: 'edit' | 'preview';
  onView: (view: 'edit' | 'preview') => void;
  brush: Brush;
  /**
   * Gets just the fields that change; the parent merges them into the brush it holds, so switching
   * the mode leaves the size alone.
   */
  onBrush: (change: Partial<Brush>) => void;
  /** The button that shows the picture as it was is held. */
  onOriginal: (shown: boolean) => void;
  /** For what is cut out. */
  styles: ReactNode;
}

/**
 * Fallback names by the index of the picked candidate: with no label from the store, a pick of 1
 * reads "Part".
 */
const candidates = ['Whole', 'Part', 'Detail'];

/** The tools for what is chosen on the picture. */
export function EditorStrip({ editor, view, onView, brush, onBrush, onOriginal, styles }: EditorStripProps) {
  // Subscribes to the whole store, so the strip renders again on every change in it.
  const state = useStore(editor.store);
  const { verb, selection, grow, busy, picture, label } = state;
  // The current fill, if there is one. It hides the size steps and the brush, and puts "Hold for
  // the original" and "Fill again" where the Erase button was.
  const fill = fillOf(state);
  // Removing an object has its own tools: the margin and the erasing. The view switch and the
  // looks are left out for it.
  const removes = verb === 'removeObject';
  if (!picture)
    return (
      <Frame>
        <span className="px-2 text-ink-3">Cut-out tools come in a moment</span>
      </Frame>
    );
  // The looks are placed twice, in the strip itself and in a popover behind the "more" button; CSS
  // shows the first on wide windows and the second at 1000px and below. Both copies are given the
  // same draft, so they agree on the chosen look, but local state such as the loaded textures is
  // kept by each. The button for the original listens for leaving and blur as well as release, so
  // the original cannot stay on screen after the hold has ended elsewhere.
  return (
    <Frame>
      {!removes && (
        <>
          <Segmented
            label="View"
            value={view}
            options={[
              { value: 'edit', label: 'Edit' },
              { value: 'preview', label: 'Preview' },
            ]}
            onChange={onView}
            className="h-[26px]!"
          />
          <Line />
        </>
      )}
      {canCycle(selection) && verb !== 'removeBackground' && !fill && (
        <>
          <div role="group" aria-label="size" className="flex items-center">
            <IconButton size="tool" label="Previous size" onClick={() => editor.mark({ type: 'cycle', step: -1 })}>
              <Icon name="chevronLeft" size={14} />
            </IconButton>
            <span data-chip-step className="min-w-[74px] text-center font-medium">
              {label || candidates[selection.pick]}
            </span>
            <IconButton size="tool" label="Next size" onClick={() => editor.mark({ type: 'cycle', step: 1 })}>
              <Icon name="chevronRight" size={14} />
            </IconButton>
          </div>
          <Line />
        </>
      )}
      {!fill && (
        <>
          <StripButton on={brush.on} aria-keyshortcuts="B" title="Brush (B)" onClick={() => onBrush({ on: !brush.on })}>
            <Icon name="brush" size={15} />
            <span className="max-[1000px]:sr-only">Brush</span>
          </StripButton>
          {brush.on && (
            <>
              <Segmented
                label="Brush mode"
                value={brush.mode}
                options={[
                  { value: 'keep', label: 'Keep' },
                  // The word is the verb's here.
                  { value: 'erase', label: 'Erase', icon: 'Take away' },
                ]}
                onChange={(mode) => onBrush({ mode })}
                className="h-[26px]!"
              />
              <Slider
                {...BRUSH_SIZES}
                label="Brush size"
                value={brush.size}
                onPreview={(size) => onBrush({ size })}
                onCommit={(size) => onBrush({ size })}
                className="mx-2 w-[84px]"
              />
            </>
          )}
          {(removes || styles) && <Line />}
        </>
      )}
      {!removes && styles && (
        <>
          <span className="contents max-[1000px]:hidden">{styles}</span>
          <Popover
            side="top"
            aria-label="Looks of the cut-out"
            className="p-1.5!"
            trigger={
              <IconButton size="tool" label="Outline, shadow and texture" className="hidden! max-[1000px]:inline-grid!">
                <Icon name="more" size={15} />
              </IconButton>
            }
          >
            {styles}
          </Popover>
        </>
      )}
      {removes && (
        <>
          <span className="pl-2 text-ink-2">Margin</span>
          <Slider
            label="Grow the hole"
            min={0}
            max={48}
            value={grow}
            disabled={busy !== null}
            onPreview={editor.setGrow}
            onCommit={(value) => {
              // growDone takes no value, so the final margin must be set before it is called.
              // While the thumb is moving, only setGrow runs.
              editor.setGrow(value);
              void editor.growDone();
            }}
            className="mx-2 w-[84px]"
          />
          <span className="figures w-6 text-ink-2">{grow}</span>
          <Line />
          {fill ? (
            <>
              <StripButton
                onPointerDown={() => onOriginal(true)}
                onPointerUp={() => onOriginal(false)}
                onPointerLeave={() => onOriginal(false)}
                onKeyDown={({ key }) => key === ' ' && onOriginal(true)}
                onKeyUp={() => onOriginal(false)}
                onBlur={() => onOriginal(false)}
                aria-label="Show original"
              >
                <Icon name="eye" size={15} /> Hold for the original
              </StripButton>
              <StripButton disabled={busy !== null} onClick={() => void editor.refill()}>
                <Icon name="rerun" size={15} /> Fill again
              </StripButton>
            </>
          ) : (
            <Button
              kind="solid"
              size="tool"
              busy={busy === 'fill'}
              disabled={isEmpty(selection)}
              onClick={() => void editor.remove()}
            >
              {busy === 'fill' ? 'Erasing' : 'Erase'}
            </Button>
          )}
        </>
      )}
    </Frame>
  );
}

/**
 * The shared shell for the waiting line and the tools, so the strip keeps its height when the
 * picture arrives.
 */
const Frame = ({ children }: { children: ReactNode }) => (
  <div
    role="toolbar"
    aria-label="Selection"
    data-selection-chip
    className="mt-3 flex h-10 items-center gap-0.5 rounded-panel bg-raised px-1.5 text-tool whitespace-nowrap shadow-pop"
  >
    {children}
  </div>
);
/**
 * A thin divider between groups of tools.
 */
const Line = () => <i className="mx-1.5 h-4 w-px flex-none bg-line" />;
