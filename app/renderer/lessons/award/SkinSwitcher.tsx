/*
 * A radio group of coats. The worn one comes from the appearance store and the earned ones from
 * the lesson path; a click or an arrow key leads to `pick`, which writes the store, and the new
 * value comes back through useAppearance. Locked coats can be listed with a line on how to earn
 * them, but not chosen.
 */
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import type { GuideLook } from '@vantora/studio-contracts/appearance.ts';
import { useId, useRef, type KeyboardEvent } from 'react';
import { appearanceStore, useAppearance } from '../../frame/appearance/appearanceStore.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { track } from '../../frame/reports.ts';
import { useLessons } from '../lessonList.ts';
import { earnedSkins, earnLine, skinNames } from './skins.ts';

interface SkinSwitcherProps {
  from: 'home' | 'settings';
  /** Those that are still to be earned stand there too, and say how. */
  showLocked?: boolean;
}

/**
 * Both axes work, as the coats may wrap onto several rows. Any other key finds no step here and
 * keeps its usual effect.
 */
const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

/** Zibbo's coats, to choose from. Nothing where there is only one. */
export function SkinSwitcher({ from, showLocked = false }: SkinSwitcherProps) {
  const { skin: worn } = useAppearance().agent;
  const path = useLessons((lessons) => lessons.path);
  const group = useRef<HTMLDivElement>(null);
  const id = useId();
  const earned = earnedSkins(path, worn);
  if (!showLocked && earned.length < 2) return null;
  // Follows the order of skinNames, not the order of earning. `leonida` is left out until it is
  // earned, even where locked ones are shown.
  const listed = (Object.keys(skinNames) as GuideLook['skin'][]).filter(
    (skin) => earned.includes(skin) || (showLocked && skin !== 'leonida'),
  );

  function pick(skin: GuideLook['skin']) {
    // `aria-disabled` does not stop clicks, so a locked coat has to be turned away here. Picking
    // the worn one again writes and tracks nothing.
    if (skin === worn || !earned.includes(skin)) return;
    // Read afresh and spread, so the other appearance settings stay as they are.
    const looks = appearanceStore.read();
    appearanceStore.write({ ...looks, agent: { ...looks.agent, skin, picked: true } });
    track(`zibbo_skin_picked:${skin}:${from}`);
    // Looks for the figure inside the chosen button, which is already in the document, so the
    // little bounce need not wait for a render.
    const picked = group.current!.querySelector(`[data-skin=${skin}] [data-zibbo]`);
    if (!reducedMotion()) picked?.animate([{ scale: 0.8 }, { scale: 1.1 }, { scale: 1 }], 240);
  }
  function onKeyDown(event: KeyboardEvent) {
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    // Goes round among the earned coats only, passing over locked ones. Adding the length keeps
    // the index from going negative: with three coats, left from the first gives (0 - 1 + 3) % 3 =
    // 2, the last.
    const next = earned[(earned.indexOf(worn) + step + earned.length) % earned.length]!;
    pick(next);
    // Only the worn coat can be reached with Tab, so focus has to move along with the choice.
    group.current!.querySelector<HTMLElement>(`[data-skin=${next}]`)!.focus();
  }
  return (
    <div
      ref={group}
      role="radiogroup"
      aria-label="Zibbo skin"
      data-zibbo-switcher={from}
      onKeyDown={onKeyDown}
      className="flex flex-wrap gap-1"
    >
      {listed.map((skin) => {
        // A locked coat stays a button that can be clicked but does nothing; its description
        // points to the line that earnLine gives.
        const isLocked = !earned.includes(skin);
        return (
          <button
            key={skin}
            type="button"
            role="radio"
            data-skin={skin}
            data-agent-skin={skin}
            aria-checked={skin === worn}
            aria-disabled={isLocked || undefined}
            aria-label={skinNames[skin]}
            aria-describedby={isLocked ? `${id}-${skin}` : undefined}
            tabIndex={skin === worn ? 0 : -1}
            onClick={() => pick(skin)}
            className="group/skin grid w-[88px] content-start justify-items-center gap-1 rounded-panel px-1 pt-2 pb-1.5 text-micro text-ink transition-colors aria-checked:bg-chosen not-aria-disabled:hover:bg-hover aria-disabled:text-ink-3"
          >
            <span className="group-aria-disabled/skin:opacity-40">
              <Zibbo size={showLocked ? 36 : 22} />
            </span>
            <b className="font-strong">{skinNames[skin]}</b>
            {isLocked && <span id={`${id}-${skin}`}>{earnLine(path, skin)}</span>}
          </button>
        );
      })}
    </div>
  );
}
