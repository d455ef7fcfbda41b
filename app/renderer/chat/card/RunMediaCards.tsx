/*
 * Turns the log of a run into cards: one for each picture entry, and one for each brand kit
 * however often the run touched it. Refining pictures and opening kits belong to other parts of
 * the app, which are looked up through neighbour; where one is not there, its controls are left
 * out and the card still shows.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ChangeRow } from '@vantora/kit/pieces/ChangeRow.tsx';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import { useState } from 'react';
import { neighbour } from '../../composer/neighbours.ts';
import { showFile } from '../../composer/showFile.ts';
import { fileName } from '../../media/fileWords.ts';
import { entriesOf, type Entry } from '../model/runChanges.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { usePress } from '../usePress.ts';

/** Pictures that a run has worked on, and the brand kits that it used. */
export function RunMediaCards({ log }: { log: readonly LogEntry[] }) {
  // A kit as the run has left it.
  const kits = new Map(entriesOf(log, 'brandKit').map((kit) => [kit.kitId, kit]));
  // A later entry replaces an earlier one of the same kitId but keeps its place: kit A, kit B,
  // then A again shows the newer A first, then B. Pictures are not merged, so two entries for one
  // asset give two cards.
  return (
    <>
      {entriesOf(log, 'picture').map((picture, place) => (
        <RunPictureCard key={place} picture={picture} />
      ))}
      {[...kits.values()].map((kit) => (
        <BrandKitCard key={kit.kitId} kit={kit} />
      ))}
    </>
  );
}

function RunPictureCard({ picture }: { picture: Entry<'picture'> }) {
  const { asset, from, label } = picture;
  const { fileAddress, project } = useChatPlace();
  // Undefined means not refined yet. The text that refine resolves to replaces the file name as
  // detail and also takes the button away. It lives in this card alone, so a new mount offers
  // "Refine" again.
  const [refined, setRefined] = useState<string>();
  const { busy, press } = usePress();
  const refine = neighbour('refinePicture');
  // The button needs three things: a refine neighbour, a picture with a from, and no result so
  // far.
  return (
    <div data-run-picture className="flex items-center gap-2">
      <div className="min-w-0 flex-1">
        <ChangeRow
          picture={fileAddress(asset)}
          title={label}
          detail={refined ?? fileName(asset)}
          onPress={() => void showFile(project.path, { path: asset })}
        />
      </div>
      {refine && from !== undefined && refined === undefined && (
        <Button
          kind="line"
          size="tool"
          busy={busy}
          onClick={() => press(() => refine(project.path, picture).then(setRefined))}
        >
          Refine
        </Button>
      )}
    </div>
  );
}

function BrandKitCard({ kit: { colors, kitId, name } }: { kit: Entry<'brandKit'> }) {
  // Without this neighbour the name and the colours remain, but neither the thumb nor "Open kit".
  const kits = neighbour('brandKits');
  // Swatches are keyed by their place, because a kit may hold the same colour twice.
  return (
    <div data-run-brand-kit={kitId} className="flex min-h-row items-center gap-2">
      {kits && <kits.Thumb kitId={kitId} name={name} className="size-6 text-micro" />}
      <b className="truncate font-strong">{name}</b>
      <span className="flex flex-1 gap-1">
        {colors.map((colour, place) => (
          <i
            key={place}
            data-kit-swatch={colour}
            className="size-3.5 flex-none rounded-full inset-ring inset-ring-line"
            style={{ backgroundColor: colour }}
          />
        ))}
      </span>
      {kits && (
        <Button kind="line" size="tool" onClick={() => kits.show({ id: kitId, name })}>
          Open kit
        </Button>
      )}
    </div>
  );
}
