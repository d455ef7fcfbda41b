import { Loader } from '@vantora/kit/marks/Loader.tsx';

/** Over the first picture of a video whose playable copy is being made. */
export function PreparingSign() {
  return (
    <span className="pointer-events-none absolute inset-0 z-2 grid place-content-center">
      <span className="animate-late rounded-panel bg-scrim-film text-film">
        <Loader title="Preparing this video" size={40} />
      </span>
    </span>
  );
}
