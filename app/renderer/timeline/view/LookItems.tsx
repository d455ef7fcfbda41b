import {
  VNA_COLOR_GRADING_EFFECT_PRESETS,
  VNA_COLOR_GRADING_GRADE_PRESETS,
} from '@vantora/core/grading/gradingPresets.data.ts';
import { normalizeVnaColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useEffect, useRef } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';

const GRADING = 'data-color-grading';
/** Milliseconds that the pointer rests on a look before the film wears it. */
const REST = 120;
const sections = { Colour: VNA_COLOR_GRADING_GRADE_PRESETS, Effects: VNA_COLOR_GRADING_EFFECT_PRESETS };

/** A picture's looks. Under the pointer the film tries one on; a press keeps it. */
export function LookItems({ clip, disabled }: { clip: TimelineElement; disabled: boolean }) {
  const { edits } = useFilm();
  const worn = normalizeVnaColorGrading(clip.colorGrading ?? null)?.preset ?? null;
  const trying = useRef<{ timer: number; shown: boolean }>({ timer: 0, shown: false });
  const valueOf = (look: string | null) => look && JSON.stringify({ preset: look });

  function tryOn(look: string | null) {
    clearTimeout(trying.current.timer);
    trying.current.timer = window.setTimeout(() => {
      trying.current.shown = true;
      edits.onSetElementAttributeLive(clip, GRADING, valueOf(look));
    }, REST);
  }
  function leave() {
    clearTimeout(trying.current.timer);
    if (trying.current.shown) edits.onRevertElementAttributeLive(clip, GRADING);
    trying.current.shown = false;
  }
  function keep(look: string | null) {
    clearTimeout(trying.current.timer);
    // The look stays on until the file has it.
    trying.current.shown = false;
    void edits.onSetElementAttributeQuiet(clip, GRADING, valueOf(look), 'Look');
  }
  // A menu that closes by itself leaves no look behind.
  const end = useRef(leave);
  useEffect(() => {
    end.current = leave;
  });
  useEffect(() => () => end.current(), []);

  const item = (look: string | null, label: string) => (
    <MenuItem
      key={look ?? ''}
      onPointerEnter={() => tryOn(look)}
      onPointerLeave={leave}
      onClick={() => keep(look)}
      icon={<span className="w-4">{worn === look && <Icon name="check" size={13} />}</span>}
    >
      {label}
    </MenuItem>
  );
  return (
    <Submenu label="Look" disabled={disabled}>
      {item(null, 'As it was taken')}
      {Object.entries(sections).map(([name, looks]) => (
        <span key={name} className="contents">
          <MenuSeparator />
          <MenuGroup label={name}>{Object.entries(looks).map(([id, { label }]) => item(id, label))}</MenuGroup>
        </span>
      ))}
    </Submenu>
  );
}
