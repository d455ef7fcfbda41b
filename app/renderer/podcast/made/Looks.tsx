/*
 * Draws a radio group of colour looks, one tile for each entry of gradeLooks. A tile starts with a
 * still from one of the cameras, under the look's own CSS filter, and changes to a rendered
 * preview as soon as useLookPreviews has one. The previews are asked for one at a time and kept by
 * look id, so tiles improve one after another. The choice itself lives with the caller: a pick
 * goes out through onPick and comes back as chosen.
 */
import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { gradeLooks, type GradeLookId } from '@vantora/studio-contracts/podcast/gradeLooks.data.ts';
import type { Folder, Point } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import type { DoneStatus } from '../podcastStore.ts';
import { useStills } from '../who/stills.ts';

interface LooksProps {
  project: Folder;
  status: DoneStatus;
  chosen: string | undefined;
  disabled?: boolean;
  onPick: (look: GradeLookId) => void;
}

/** Each look on the person's own footage; until its picture is there, nearly so. */
export function Looks({ chosen, disabled = false, onPick, project, status }: LooksProps) {
  const { pictures } = useStills(project);
  const previews = useLookPreviews(project);
  // Takes the first camera that is not wide, or the first row when all are wide: with rows wide,
  // close, close it is the second row's camera.
  const still = pictures[(status.rows.find(({ wide }) => !wide) ?? status.rows[0])?.camera ?? ''];
  return (
    <RadioGroup
      aria-label="Look"
      value={chosen ?? ''}
      disabled={disabled}
      onValueChange={(look) => onPick(look as GradeLookId)}
      className="grid grid-cols-3 gap-1.5 pt-0.5"
    >
      {Object.entries(gradeLooks).map(([id, { filter, label, note }]) => {
        const preview = previews[id];
        // Given in fractions of the picture: a focus of x 0.25 and y 0.5 becomes "25% 50%", so the
        // crop to the tile keeps that point in view.
        const at = preview?.focus;
        return (
          <Radio.Root
            key={id}
            value={id}
            title={note}
            data-option={id}
            className="group/look rounded-control text-left text-ink-2 transition-colors hover:text-ink data-checked:text-ink data-disabled:opacity-60"
          >
            <PictureTile className="mb-[3px] aspect-16/10 rounded-control! group-data-checked/look:outline-2 group-data-checked/look:outline-offset-[1.5px] group-data-checked/look:outline-ink">
              {(preview ?? still) && (
                <img
                  alt=""
                  src={preview?.after ?? still}
                  draggable={false}
                  className="absolute inset-0 size-full object-cover"
                  style={preview ? { objectPosition: at ? `${at.x * 100}% ${at.y * 100}%` : '' } : { filter }}
                />
              )}
            </PictureTile>
            <span className="block truncate">{label}</span>
          </Radio.Root>
        );
      })}
    </RadioGroup>
  );
}

/** One after another, while they are seen. */
function useLookPreviews(project: Folder) {
  const [previews, setPreviews] = useState<Record<string, { after: string; focus: Point | null }>>({});
  useEffect(() => {
    let isGone = false;
    void (async () => {
      for (const look of Object.keys(gradeLooks)) {
        // A rejected request becomes undefined, so one failed look keeps its filtered still and
        // the loop goes on to the next.
        const preview = await desktop.podcast.previewLook(project, look).catch(() => undefined);
        // Once the project changes or the tiles go away, no further look is asked for.
        if (isGone) return;
        // Merges into the newest state, because this closure would still see the previews of the
        // render that started the loop.
        if (preview?.ok) setPreviews((all) => ({ ...all, [look]: preview }));
      }
    })();
    return () => {
      isGone = true;
    };
  }, [project]);
  return previews;
}
