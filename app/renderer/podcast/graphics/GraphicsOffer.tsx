/*
 * Asks whether graphics are wanted and gathers the wish for them: pace, colours and kinds. The
 * choices live in this component's state until the person sends them with `onSuggest`; nothing is
 * stored before that. Skipping goes straight to the parent. After a failed request the fields give
 * way to the bare offer, since the parent shows the failure and the button that sends the same
 * words again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import {
  graphicKinds,
  graphicRegisters,
  type GraphicKind,
  type GraphicRegister,
} from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useChosenKit } from '../../composer/neighbours.ts';
import { SettingField } from '../cut/SettingField.tsx';
import type { GraphicsWish } from './graphicsAsks.ts';

/**
 * The order of these keys is the order of the buttons, and also the order in which the kinds are
 * named in the request.
 */
const allKinds = Object.keys(graphicKinds) as GraphicKind[];
const registers = Object.keys(graphicRegisters) as GraphicRegister[];

interface GraphicsOfferProps {
  project: Folder;
  /**
   * Goes into the heading as it is, so it must read well after "the".
   */
  what: 'cut' | 'episode';
  locked: boolean;
  /** The last request came to nothing: it is sent again as it was. */
  hasFailed: boolean;
  onSuggest: (wish: GraphicsWish) => void;
  onSkip: () => void;
}

/** Nothing is added before the person has seen it on a storyboard. */
export function GraphicsOffer({ hasFailed, locked, onSkip, onSuggest, project, what }: GraphicsOfferProps) {
  // Without a brand kit the colour choice is not shown.
  const kit = useChosenKit(project);
  const [energy, setEnergy] = useState<GraphicRegister>('steady');
  // May stay 'kit' even when there is no kit; the button that sends the wish then puts 'footage'
  // in its place.
  const [colours, setColours] = useState<GraphicsWish['colours']>('kit');
  // All kinds are on at first. The list may become empty, which turns off the button for
  // suggesting until one is on again.
  const [kinds, setKinds] = useState<readonly GraphicKind[]>(allKinds);
  // Built once and used in both layouts below, so that skipping stays possible after a failure.
  const skip = (
    <Button size="tool" disabled={locked} onClick={onSkip}>
      Skip
    </Button>
  );
  const offer = (
    <>
      <p className="font-strong">Add graphics to the {what}?</p>
      <p className="mb-2.5 text-ink-2">
        Zibbo reads what is said and suggests graphics in your colors, as a storyboard you approve first.
      </p>
    </>
  );
  // Has to come after the hooks above, because React needs them to run in the same order on each
  // render.
  if (hasFailed)
    return (
      <>
        {offer}
        {skip}
      </>
    );
  // The choices are gone once this unmounts, as happens when GraphicsSection shows that a
  // suggestion is being made. The next offer then starts from steady, the kit and all kinds.
  return (
    <>
      {offer}
      <SettingField label="Energy" changed={false}>
        <Segmented
          label="Energy"
          value={energy}
          options={registers.map((value) => ({ value, label: graphicRegisters[value].label }))}
          onChange={setEnergy}
        />
      </SettingField>
      {kit && (
        <SettingField label="Colors" changed={false} note={colours === 'kit' ? kit.name : undefined}>
          <Segmented
            label="Colors"
            value={colours}
            options={[
              { value: 'kit', label: 'Brand kit' },
              { value: 'footage', label: 'Footage' },
            ]}
            onChange={setColours}
          />
        </SettingField>
      )}
      <SettingField
        label="Kinds"
        changed={false}
        note={kinds.length === 0 ? 'Leave at least one kind on.' : 'Zibbo only suggests the kinds you leave on.'}
      >
        <div role="group" aria-label="Kinds" className="flex flex-wrap gap-1">
          {allKinds.map((kind) => {
            // A click filters the full list anew instead of adding to the end, so the order holds
            // whatever the order of clicks. With a, b and c on, turning b off gives a, c, and
            // turning it on again gives a, b, c.
            const isOn = kinds.includes(kind);
            return (
              <button
                key={kind}
                type="button"
                data-choice={kind}
                aria-pressed={isOn}
                onClick={() => setKinds(allKinds.filter((one) => (one === kind ? !isOn : kinds.includes(one))))}
                className="h-mini rounded-pill px-2 text-micro font-[520] text-ink-3 inset-ring inset-ring-line-strong transition-colors hover:text-ink aria-pressed:bg-chosen aria-pressed:text-ink aria-pressed:inset-ring-transparent"
              >
                {graphicKinds[kind].label}
              </button>
            );
          })}
        </div>
      </SettingField>
      <div className="flex gap-1">
        <Button
          size="tool"
          kind="solid"
          disabled={locked || kinds.length === 0}
          onClick={() => onSuggest({ energy, kinds, colours: kit ? colours : 'footage' })}
        >
          Suggest graphics
        </Button>
        {skip}
      </div>
      <p className="mt-1.5 text-ink-3">
        Free to suggest. Opens the storyboard first. Nothing is added until you build.
      </p>
    </>
  );
}
