import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { addFiles } from './startStore.ts';

const card = 'absolute grid h-[42px] w-16 place-items-center rounded-control ring-2 ring-ground';

/** The short way to the person's own pictures and sound: press it, or drop them here. */
export function AssetsDrop() {
  return (
    <button
      type="button"
      data-footage-drop
      onClick={() => void chooseFiles().then(addFiles)}
      onDragOver={(event) => {
        if (event.dataTransfer.types.includes('Files')) event.preventDefault();
      }}
      onDrop={(event) => {
        event.preventDefault();
        addFiles([...event.dataTransfer.files]);
      }}
      className="-mt-1 mb-3 flex h-[72px] w-fit flex-none items-center gap-3.5 rounded-sheet pr-[18px] pl-1 text-left text-body text-ink transition-colors hover:bg-hover active:bg-press"
    >
      <span aria-hidden className="relative h-[60px] w-[108px]">
        <span className={`${card} top-2.5 left-0 -rotate-7 bg-clip-sound text-clip-sound-edge`}>
          <Icon name="music" size={18} />
        </span>
        <span className={`${card} top-3 left-11 rotate-6 bg-clip-picture text-clip-picture-edge`}>
          <Icon name="image" size={18} />
        </span>
        <span className={`${card} top-1 left-[22px] -rotate-1 bg-clip-video text-clip-video-edge`}>
          <Icon name="film" size={18} />
        </span>
      </span>
      <span>
        <b className="font-strong">Add your own assets,</b>
        <br />
        <span className="text-ink-2">footage, or brand</span>
      </span>
    </button>
  );
}
