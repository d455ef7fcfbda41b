/*
 * Gathers what is chosen from the studio store and draws the panel in which it is changed.
 * `Inspector` works out one title and one reason for refusal, then passes the selection, its
 * companions, its clip and its animations down through `ChosenContext`, so the sections read them
 * there and need no props. A chosen sound group takes the place of the ordinary sections;
 * otherwise `Sections` decides which of them apply. The buttons in the header stand outside that
 * context and get what they need as props.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useMemo } from 'react';
import { LayerActions } from '../stage/LayerActions.tsx';
import { keyOf } from '../studio/clipKey.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { inspectorSectionsFor } from '../studio/layers/inspectorSections.ts';
import { canRetype } from '../studio/layers/selectElement.ts';
import { useOpenedByKey } from '../studio/layout/sideColumn.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { chosenGroup, type TrackGroup } from '../studio/tracks/audioGroups.ts';
import { rowsOf } from '../studio/tracks/trackRows.ts';
import { ChosenContext, type Chosen } from './chosen.ts';
import { otherwise, sections } from './sections.tsx';
import { trackPanelControl } from './trackPanelControl.ts';
import { useAnimations } from './useAnimations.ts';
import { useOthers } from './useOthers.ts';

/** Everything about what is chosen, and a way to change it. It bears the name of that thing. */
export function Inspector({ onClose }: { onClose: () => void }) {
  const openedByKey = useOpenedByKey('inspector');
  const selection = useStudio((studio) => studio.stageSelection);
  const others = useOthers();
  const elements = useStudio((studio) => studio.elements);
  // The main selection comes first. Without one the list is empty, whatever `others` holds, and
  // then neither a clip nor the eye button is found.
  const all = selection ? [selection, ...others] : [];
  // This can be shorter than `all`, since a thing that only lies in a clip has no timeline element
  // of its own. The check for undefined matters: without it, a clip that has no id would match a
  // selection that has none either.
  const clips = elements.filter((clip) => clip.vnaId !== undefined && all.some(({ vnaId }) => vnaId === clip.vnaId));
  const clip = clips.find(({ vnaId }) => vnaId === selection?.vnaId);
  const keys = useStudio((studio) => studio.selectedElementIds);
  // The rows are built from every element of the film, so they are worked out again only when the
  // elements or the chosen keys change, not at each render.
  const group = useMemo(() => chosenGroup(rowsOf(elements), keys), [elements, keys]);
  const animations = useAnimations(selection);
  const locked = useFilmState(({ locks }) => locks.refused);
  // A frame that cannot be moved has looks all the same.
  const hasLooks = selection?.isCompositionRoot && selection.capabilities.canEditStyles && others.length === 0;
  // The order counts. A lock on the film wins over everything else; then a root frame that is
  // chosen alone and has editable styles counts as free, although its capabilities may name a
  // reason; after that the selection's own reason holds. Null means that nothing is refused.
  const refused = locked ?? (hasLooks ? null : (selection?.capabilities.reasonIfDisabled ?? null));
  const chosen = selection && { selection, others, clip, animations, refused };
  // A selection with two others gives "3 titles" if all three can be retyped, and "3 things" as
  // soon as one of them cannot.
  const several = `${all.length} ${all.every(canRetype) ? 'titles' : 'things'}`;
  // The group is asked before the count, so several sounds that form a group bear its label and
  // not "3 things".
  const title = !chosen ? 'Film' : group ? group.label : others.length > 0 ? several : selection.label;
  return (
    <section aria-label="Inspector" className="flex min-h-0 flex-1 flex-col text-tool">
      <header className="flex h-[38px] flex-none items-center gap-1 pr-2.5 pl-1.5">
        <IconButton label="Back to the media" autoFocus={openedByKey} onClick={onClose}>
          <Icon name="chevronLeft" />
        </IconButton>
        <h2 className="cut-wide flex-1 truncate text-title font-title" title={title}>
          {title}
        </h2>
        {clips.length > 0 && <Seen clips={clips} group={group} refused={refused} />}
        {selection && selection.tagName !== 'audio' && <More selection={selection} />}
      </header>
      <div className="min-h-0 flex-1 [scrollbar-width:none] overflow-y-auto px-3.5 pb-3.5">
        {refused && (
          <p role="status" className="mb-2 flex gap-2 text-ink-2">
            {locked && <LiveDiamond />}
            {refused}
          </p>
        )}
        {chosen ? (
          <ChosenContext value={chosen}>
            {group ? (
              <otherwise.soundGroup key={group.id} group={group} />
            ) : (
              // A film that was loaded anew knows the same thing by another handle: what is open stays open.
              <Sections key={selection.vnaId ?? selection.handle} {...chosen} />
            )}
          </ChosenContext>
        ) : (
          <>
            <otherwise.nothing />
            <p className="text-ink-3">Choose something in the film to change it here.</p>
          </>
        )}
      </div>
    </section>
  );
}

/**
 * Shows one shared panel for several things, or the sections that suit a single one.
 * `inspectorSectionsFor` answers by name, and the order on the screen is that of the `sections`
 * list. The place in that list serves as the key, so a section keeps its state when another one
 * before it appears or goes.
 */
function Sections({ selection, others, animations }: Chosen) {
  if (others.length > 0) return <otherwise.several />;
  const has = inspectorSectionsFor({ selection, animations: animations.length });
  return (
    <div className="flex flex-col gap-[7px]">
      {sections.map(([name, Section], at) => has[name] && <Section key={at} />)}
    </div>
  );
}

interface SeenProps {
  clips: readonly TimelineElement[];
  /** Muted as one: which of its sounds are off by themselves stays as it is. */
  group: TrackGroup | undefined;
  refused: string | null;
}

/**
 * The eye in the header. It works on the group's own flag if there is a group, and on all the
 * chosen clips otherwise.
 */
function Seen({ clips, group, refused }: SeenProps) {
  const { edits } = useFilm();
  // Clips count as hidden only when all of them are. With one hidden and one visible this is
  // false, so the button offers to hide, and a press leaves both hidden instead of swapping them.
  const isHidden = group ? group.hidden : clips.every(({ hidden }) => hidden);
  const label = isHidden ? 'Show in the film' : 'Hide from the film';
  return (
    <IconButton
      label={label}
      blocked={refused}
      onClick={() => {
        trackPanelControl('button', label);
        // The wanted state is passed outright and holds for all the clips, which is why a mixed
        // choice ends up uniform.
        if (!group) return void edits.onToggleElementHidden(clips.map(keyOf), !isHidden);
        // A group is changed through one attribute on the group itself, and its clips are not
        // touched. The step has a name of its own here, because the label of the button speaks of
        // hiding and not of sound.
        const [value, step] = isHidden ? [null, 'Unmute element'] : ['', 'Mute element'];
        void edits.onSetAudioGroupAttributeQuiet(group.id, names.hidden, value, step);
      }}
    >
      <Icon name={isHidden ? 'eyeOff' : 'eye'} />
    </IconButton>
  );
}

const More = ({ selection }: { selection: DomEditSelection }) => (
  <DropdownMenu
    align="end"
    trigger={
      <IconButton label="More">
        <Icon name="more" />
      </IconButton>
    }
  >
    <LayerActions selection={selection} />
  </DropdownMenu>
);
