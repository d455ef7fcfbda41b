import { Button } from '@vantora/kit/controls/Button.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { useState } from 'react';
import { useMotionPreference } from '../../frame/motionPreference.ts';
import { factsOfVideo } from './grabFrames.ts';
import { SideBySide } from './SideBySide.tsx';
import { setupActions, useSetup } from './setupStore.ts';
import type { ShownSource } from './useSource.ts';

/** The video that the film follows, large. */
export function ReferencePreview({ shown }: { shown: ShownSource }) {
  const { address, example, name, still } = shown;
  const motion = useMotionPreference();
  const [refusal, setRefusal] = useState<string>();
  const why = refusal ?? (address === null ? 'This video can’t be shown. Pick another one.' : undefined);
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
        <video
          src={address}
          poster={still}
          muted
          loop
          playsInline
          autoPlay={motion === 'full'}
          preload={motion === 'full' ? 'auto' : 'metadata'}
          onPointerEnter={({ currentTarget }) => motion === 'light' && void currentTarget.play().catch(() => {})}
          onPointerLeave={({ currentTarget }) => motion === 'light' && currentTarget.pause()}
          onError={() => setRefusal('This video can’t be played here. Pick another one.')}
          onLoadedMetadata={({ currentTarget }) => {
            const video = factsOfVideo(currentTarget);
            if (video) useSetup.setState({ video });
            else setRefusal('There is no picture in this one. Pick another one.');
          }}
          className="min-h-0 max-w-full self-start rounded-panel bg-stage object-contain"
        />
      )}
      {example?.result && <SideBySide example={example} />}
    </section>
  );
}
