/*
 * Shows the reference large, with its name and a way to change it, and next to it the example’s
 * result if there is one. A refusal comes before everything else, then a shimmer while the address
 * is still to come, then the clips. Clip plays and reports upwards; the preview turns those
 * reports into video facts in the setup store, which the sheet reads, or into a refusal.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { useState } from 'react';
import { useMotionPreference } from '../../frame/motionPreference.ts';
import { factsOfVideo } from './grabFrames.ts';
import { setupActions, useSetup } from './setupStore.ts';
import type { ShownSource } from './useSource.ts';

/** The video that the film follows, large, and beside it what was made like it before. */
export function ReferencePreview({ shown }: { shown: ShownSource }) {
  const { address, example, name, still } = shown;
  // Nothing here takes a refusal back. ReferenceSide keys this component by address, so another
  // address starts without one.
  const [refusal, setRefusal] = useState<string>();
  // An address of null means that there is nothing to play, while undefined means that it is still
  // awaited and gets the shimmer below.
  const why = refusal ?? (address === null ? 'This video can’t be shown. Pick another one.' : undefined);
  const made = example?.isSeries ? 'An episode made in this style' : 'Made like it';
  return (
    <section aria-label="The reference" className="flex min-h-0 flex-1 flex-col gap-2.5">
      <header className="flex h-8 flex-none items-center justify-between gap-3">
        <h2 className="min-w-0 truncate text-body font-strong">{name}</h2>
        <Button kind="line" onClick={setupActions.seekAnother}>
          Change reference
        </Button>
      </header>
      {why ? (
        <p role="alert" className="text-read text-failed">
          {why}
        </p>
      ) : !address ? (
        <div role="status" aria-label="Loading your reference…">
          <Shimmer className="aspect-video rounded-panel" />
        </div>
      ) : (
        <div className="flex min-h-0 flex-1 items-start gap-3">
          <Clip
            src={address}
            still={still}
            caption={example?.result ? 'Theirs' : undefined}
            onRefuse={setRefusal}
            onHead={(video) => {
              // Metadata can load from a file that has sound but no picture, and then onError
              // stays silent. Without facts the video in the store is left alone and the person is
              // told.
              const facts = factsOfVideo(video);
              if (facts) useSetup.setState({ video: facts });
              else setRefusal('There is no picture in this one. Pick another one.');
            }}
          />
          {example?.result && <Clip src={example.result} still={example.resultPoster} caption={made} />}
        </div>
      )}
    </section>
  );
}

interface ClipProps {
  src: string;
  still: string | undefined;
  caption: string | undefined;
  /**
   * Both callbacks can be left out. The result clip passes neither, so its failure does not refuse
   * the reference.
   */
  onHead?: (video: HTMLVideoElement) => void;
  onRefuse?: (why: string) => void;
}

/** Plays by itself, under the pointer, or not at all, as the person likes it. */
function Clip({ caption, onHead, onRefuse, src, still }: ClipProps) {
  // With “full” the clip starts by itself, which browsers allow because it is muted. With “light”
  // it plays from pointer enter to leave, and a play() cut short by pause() rejects, hence the
  // empty catch. Other values leave it still.
  const motion = useMotionPreference();
  return (
    <figure className="flex max-h-full min-w-0 flex-[0_1_auto] flex-col gap-1.5">
      <video
        src={src}
        poster={still}
        muted
        loop
        playsInline
        autoPlay={motion === 'full'}
        preload={motion === 'full' ? 'auto' : 'metadata'}
        onPointerEnter={({ currentTarget }) => motion === 'light' && void currentTarget.play().catch(() => {})}
        onPointerLeave={({ currentTarget }) => motion === 'light' && currentTarget.pause()}
        onError={() => onRefuse?.('This video can’t be played here. Pick another one.')}
        onLoadedMetadata={({ currentTarget }) => onHead?.(currentTarget)}
        className="min-h-0 max-w-full rounded-panel bg-stage object-contain"
      />
      {caption && <figcaption className="flex-none text-read text-ink-2">{caption}</figcaption>}
    </figure>
  );
}
