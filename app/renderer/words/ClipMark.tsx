/*
 * Draws the bar above a clip's words and the button that leads on to the next clip. Both are given
 * a section of the script and keep no state: folding and moving go to callbacks, and only playing
 * acts directly on the film's player.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { ClipFrame } from './ClipFrame.tsx';
import { languageName, type ScriptSection } from './scriptText.ts';

/** Words of a folded clip that are still to be read. */
const FIRST_WORDS = 12;

const spanText = ({ start, end }: ScriptSection) => `${filmTime(start, 0)} to ${filmTime(end, 0)}`;

interface ClipMarkProps {
  section: ScriptSection;
  /**
   * Undefined for the first clip, which then gets no button back.
   */
  before: ScriptSection | undefined;
  folded: boolean;
  onFold: () => void;
  /** To the clip before it. */
  onBack: () => void;
}

/** Above the words of a clip: which one it is. Pressed, it plays from its start. */
export function ClipMark({ section, before, folded, onFold, onBack }: ClipMarkProps) {
  const { player } = useFilm();
  // Seconds of the film. Their rounded difference heads the folded line: 3.2 to 10.9 reads as 8 s.
  const { blocks, end, name, start } = section;
  // A section must hold at least one block. The first one stands for the whole clip and gives its
  // picture, source and language.
  const { clip, src, language: spoken } = blocks[0]!;
  const language = languageName(spoken);
  // Without a language name the empty entry is filtered out, so the label has no dangling comma.
  const facts = [spanText(section), language].filter(Boolean).join(', ');
  // Taken across blocks, so the folded line can go on into the next block when the first is short.
  const words = blocks.flatMap((block) => block.words);
  return (
    <div className="sticky top-0 z-1 -mx-1 mb-1 flex items-center gap-1 bg-ground px-1 py-1 text-tool">
      <button
        type="button"
        data-play={section.key}
        aria-label={`${name}, ${facts}. Play from its start.`}
        className="flex min-w-0 flex-1 items-center gap-2 rounded-control text-left hover:bg-hover"
        onClick={() => {
          // Seeking comes first, so that playing begins at the clip's start and not where the
          // playhead stood.
          player.seek(start);
          player.play();
        }}
      >
        <ClipFrame src={src} isPicture={clip.tag === 'video'} at={clip.playbackStart ?? 0} />
        <span className="truncate font-strong">{name}</span>
        <span className="figures flex-none text-ink-3">{spanText(section)}</span>
      </button>
      {before && (
        <IconButton size="mini" label={`Back to ${before.name} (${showCombo('alt+ArrowUp')})`} onClick={onBack}>
          <Icon name="chevronUp" size={12} />
        </IconButton>
      )}
      <IconButton
        size="mini"
        data-fold={section.key}
        aria-expanded={!folded}
        label={`${folded ? 'Show' : 'Collapse'} ${name}`}
        onClick={onFold}
      >
        <Icon name={folded ? 'chevronRight' : 'chevronDown'} size={12} />
      </IconButton>
      {folded && (
        <button
          type="button"
          aria-label={`Show ${name}'s script`}
          className="absolute inset-x-1 top-full truncate text-left text-ink-3 hover:text-ink"
          onClick={onFold}
        >
          {(end - start).toFixed(0)} s “
          {words
            .slice(0, FIRST_WORDS)
            .map(({ text }) => text)
            .join(' ')}
          ”
        </button>
      )}
    </div>
  );
}

/** While the clip after the one that is read lies below the view. */
export function NextClip({ section, onGo }: { section: ScriptSection; onGo: () => void }) {
  return (
    <Button
      kind="line"
      size="tool"
      aria-label={`Next: ${section.name}, ${spanText(section)} (${showCombo('alt+ArrowDown')})`}
      icon={<Icon name="chevronDown" size={12} />}
      className="absolute right-3.5 bottom-2 z-2 max-w-[calc(100%-28px)] bg-raised shadow-pop"
      onClick={onGo}
    >
      <span className="truncate">Next: {section.name}</span>
    </Button>
  );
}
