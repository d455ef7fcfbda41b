import { Icon } from '@vantora/kit/icons/Icon.tsx';

/** Lies on a picture; where that is small, the sign stands for the words. */
export function AddToPromptButton({ name, onAdd }: { name: string; onAdd: () => void }) {
  return (
    <button
      type="button"
      aria-label={`Add to prompt: ${name}`}
      title={`Add to prompt: ${name}`}
      onClick={onAdd}
      className="flex h-control items-center gap-1.5 rounded-pill bg-film px-3 text-tool font-strong whitespace-nowrap text-on-film shadow-pop @max-[170px]:size-control @max-[170px]:justify-center @max-[170px]:px-0"
    >
      <Icon name="remix" size={14} className="hidden @max-[170px]:block" />
      <span className="@max-[170px]:hidden">Add to prompt</span>
    </button>
  );
}
