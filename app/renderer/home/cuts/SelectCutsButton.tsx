/*
 * Offers the way from a moment's card into the dialog. Pointing at the button or focusing it
 * already loads the dialog's code; the click only writes the moment and the callback into the
 * store, from which ClipVideoHost renders.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { useMomentHome } from '../../composer/ideas/libraryVideos.ts';
import { useClipVideo, warmClipVideo } from './ClipVideoHost.tsx';

interface SelectCutsButtonProps {
  /** Of the moment. */
  id: string;
  /**
   * Ends up in data-role and is no ARIA role.
   */
  role: string | undefined;
  name: string;
  onCut: (cut: ReferenceOf<'film'>) => void;
}

/** Opens the whole video that a moment was cut from, where the library has it. */
export function SelectCutsButton({ id, name, onCut, role }: SelectCutsButtonProps) {
  // No button when the library does not have the moment, or its video has no file to play.
  if (!useMomentHome(id)?.video.clip) return null;
  return (
    <button
      type="button"
      aria-label={`Select cuts: ${name}`}
      title="Select cuts"
      aria-haspopup="dialog"
      data-select-cuts={id}
      data-role={role}
      onPointerEnter={warmClipVideo}
      onFocus={warmClipVideo}
      onClick={() => useClipVideo.setState({ opened: { moment: id, onUse: onCut } })}
      className="flex h-control items-center gap-1.5 rounded-pill bg-film px-3 text-tool font-strong whitespace-nowrap text-on-film shadow-pop @max-[260px]:size-control @max-[260px]:justify-center @max-[260px]:px-0"
    >
      <Icon name="scissors" size={14} />
      <span className="@max-[260px]:hidden">Select cuts</span>
    </button>
  );
}
