/*
 * Chooses what stands beside the sheet: the examples until a source can be shown, then the camera
 * choices or the large preview.
 */
import { CameraSide } from './CameraSide.tsx';
import { ExamplesFeed } from './ExamplesFeed.tsx';
import { ReferencePreview } from './ReferencePreview.tsx';
import { needsCamera, laneOf } from './setup.ts';
import { factsOf, useSetup } from './setupStore.ts';
import { useReading } from './readings.ts';
import { useSource } from './useSource.ts';

/** What the open word of the sentence can be. */
export function ReferenceSide() {
  const setup = useSetup();
  const shown = useSource();
  const { reading } = useReading(setup.source);
  const { changing, open, source } = setup;
  if (!source || !shown || changing) return <ExamplesFeed />;
  const facts = { ...factsOf(source), reading };
  // The word “camera” can stay open after the lane changes to one without a camera, so both are
  // asked.
  return open === 'camera' && needsCamera(laneOf(setup, facts), facts) ? (
    <CameraSide />
  ) : (
    <ReferencePreview key={shown.address} shown={shown} />
  );
}
