/*
 * Draws one graphic as a row with its time and title, and beneath it whatever it still needs:
 * another try after a failure, or a picture. A click on the title moves the film to the graphic by
 * way of the film context. All other actions go up to the parent through callbacks, and the row
 * keeps no state of its own.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { PlacedGraphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import { isInBrowser } from '../../account/signInFor.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { graphicTitle, needsPicture } from './graphicsLine.ts';

interface GraphicRowProps {
  graphic: PlacedGraphic;
  /**
   * Holds back whatever would change the graphic. Moving the film to it still works.
   */
  locked: boolean;
  /**
   * Gets the state that is wanted, not the present one: true takes the graphic out, false puts it
   * back.
   */
  onRemove: (removed: boolean) => void;
  onPicture: () => void;
  onChooseFile: () => void;
  /** Only where its building has failed. */
  onRetry: () => void;
}

/** One graphic, at the words that it belongs to. */
export function GraphicRow({ graphic, locked, onChooseFile, onPicture, onRemove, onRetry }: GraphicRowProps) {
  const film = useFilm();
  const { failed, id, removed, start } = graphic;
  const title = graphicTitle(graphic);
  function show() {
    // Null means that the graphic has no place in the film. The test is against null because 0 is
    // a real place, the very beginning.
    if (start === null) return;
    film.show(null);
    film.player.seek(start);
  }
  // A graphic that was taken out stays in the list, faded and struck through, so that it can be
  // put back. Its failure and its need for a picture are hidden meanwhile. The button at the end
  // of the row is transparent until the row is hovered or has the focus, so it can still be
  // reached by keyboard. Choosing a file is not offered in the browser.
  return (
    <li data-graphic={id} data-removed={removed} className="group/graphic data-removed:opacity-60">
      <div className="-mx-1.5 flex h-tool items-center rounded-[5px] px-1.5 hover:bg-hover">
        <button type="button" onClick={show} disabled={start === null} className="flex min-w-0 flex-1 gap-2 text-left">
          <span className="figures w-10 flex-none text-ink-3">{start === null ? '' : filmTime(start, 0)}</span>
          <span className="truncate text-ink-2 enabled:hover:text-ink in-data-removed:line-through">{title}</span>
        </button>
        <IconButton
          size="mini"
          label={removed ? `Put ${title} back` : `Take ${title} out`}
          disabled={locked}
          className="opacity-0 group-focus-within/graphic:opacity-100 group-hover/graphic:opacity-100"
          onClick={() => onRemove(!removed)}
        >
          <Icon name={removed ? 'undo' : 'close'} size={12} />
        </IconButton>
      </div>
      {failed && !removed && (
        <p role="alert" className="mb-1 flex items-center gap-2 pl-12 text-failed">
          <span className="min-w-0 flex-1">{failed}</span>
          <Button size="tool" kind="line" disabled={locked} onClick={onRetry}>
            Try again
          </Button>
        </p>
      )}
      {needsPicture(graphic) && (
        <div data-graphic-picture={id} className="mb-1.5 pl-12">
          <p className="text-ink-3">b-roll · needs a picture</p>
          <div className="-ml-2.5 flex">
            <Button size="tool" disabled={locked} title="Making one uses credits" onClick={onPicture}>
              Make this picture
            </Button>
            {!isInBrowser() && (
              <Button size="tool" disabled={locked} onClick={onChooseFile}>
                Choose a file
              </Button>
            )}
          </div>
        </div>
      )}
    </li>
  );
}
