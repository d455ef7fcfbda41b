/*
 * Takes the graphics of an episode from the offer through the storyboard and the build to the
 * finished list. useGraphics supplies the view and the running work, and `body` picks the one
 * stage to show from them. Actions pass through `run`, which reads the graphics again afterwards.
 * Those meant for the agent are worded by graphicsAsks and go through `send`; the others call the
 * desktop bridge directly. A failed job is shown beneath the stage with a way to send it again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { GraphicsView } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReactNode } from 'react';
import { BOARD } from '../../boards/readBoard.ts';
import { neighbour } from '../../composer/neighbours.ts';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { Fold } from '../made/Fold.tsx';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { AskField } from './AskField.tsx';
import { GraphicRow } from './GraphicRow.tsx';
import { GraphicsBuilding } from './GraphicsBuilding.tsx';
import { GraphicsOffer } from './GraphicsOffer.tsx';
import { graphicsAsks, isSuggesting } from './graphicsAsks.ts';
import { graphicsCount, graphicsLine, graphicTitle, inOrder } from './graphicsLine.ts';
import { useGraphics } from './useGraphics.ts';

const held = 'Zibbo is working on the graphics. Wait until that is done.';

/** Names, lists, figures and pictures over the talk: suggested, looked over, built, and changed by a word. */
export function GraphicsSection({ isFootage, project }: { project: Folder; isFootage: boolean }) {
  const { ask, build, failed, read, suggesting, view, working } = useGraphics(project);
  const { act, busy, problem } = useAct(working ? held : null);
  // Locked by an action begun here as well as by work on the graphics already under way, so the
  // buttons of the rows and stages go off together.
  const locked = busy !== null || working !== undefined;
  const what = isFootage ? 'cut' : 'episode';
  // Reads the graphics again whether the work succeeded or failed. The reading is not waited for,
  // and the caller still gets the outcome of `act`.
  const run = (name: string, work: () => Promise<object | boolean | void>, anyway = false) =>
    act(name, work, { anyway }).finally(() => void read());
  // The outcome goes back through `change` to AskField, which empties its field only if the words
  // were taken.
  const send = (name: 'suggest' | 'run', words: string) =>
    run(name, () => ask(name, () => sendOrTell({ project, words })));
  /** Moments are fetched by the app, and made into graphics by the agent. */
  async function buildNow(id?: string) {
    // Set inside the work and read after it, because the answer of the build itself is needed here
    // and not just the outcome of `run`.
    let isToPort = false;
    // Without an id the whole storyboard is built; with one, that graphic alone is tried again.
    // Both take the same way from here.
    await run(id === undefined ? 'build' : 'retry', async () => {
      const built = await desktop.podcast.build(project, id);
      isToPort = built.ok && built.run === 'build';
      return built;
    });
    // Asked for only after the build call has ended well and says that a build is to run. Sent
    // from inside the work above, it would begin a second action before the first was over.
    if (isToPort) await send('run', graphicsAsks.port);
  }
  const settle = (as: 'skipped' | 'done') => void run(as, () => desktop.podcast.settleGraphics(project, as));
  const change = (words: string) => send('run', graphicsAsks.change(words));
  // Before the view is there the list is empty, so the counts and rows below need no check of
  // their own.
  const items = inOrder(view?.items ?? []);
  // For counting only. The rows are drawn from `items`, so of three graphics with one taken out
  // the heading says two, while the list still shows three.
  const shown = items.filter(({ removed }) => !removed);
  const isProposed = view?.saved === true && view.stage === 'proposed';

  // Shared by the storyboard stage and the finished one, so a graphic can be taken out, retried or
  // given a picture in either.
  const rows = (
    <ul data-graphic-rows>
      {items.map((graphic) => (
        <GraphicRow
          key={graphic.id}
          graphic={graphic}
          locked={locked}
          onRemove={(removed) =>
            void run('remove', () => desktop.podcast.setGraphicRemoved(project, graphic.id, removed))
          }
          onPicture={() => void send('run', graphicsAsks.picture(graphicTitle(graphic), graphic.id))}
          onChooseFile={() => void run('file', () => desktop.podcast.chooseGraphicPicture(project, graphic.id))}
          onRetry={() => void buildNow(graphic.id)}
        />
      ))}
    </ul>
  );

  // The order of the tests matters. Work under way comes first, even over a saved list; then the
  // case without a list; then the stages of a list.
  function body() {
    if (suggesting)
      return (
        <p role="status" className="flex items-center gap-2 text-ink-2">
          <LiveDiamond /> Zibbo reads what is said…
        </p>
      );
    if (build) return <GraphicsBuilding build={build} view={view} />;
    // A skipped list leads back to the offer, so that skipping can be taken back later. Past this
    // test the view is known to be there and saved.
    if (!view?.saved || view.settled === 'skipped')
      return (
        <GraphicsOffer
          project={project}
          what={what}
          locked={locked}
          hasFailed={failed !== undefined}
          onSuggest={(wish) => void send('suggest', graphicsAsks.suggest(wish, what))}
          onSkip={() => settle('skipped')}
        />
      );
    if (isProposed && shown.length === 0)
      return (
        <>
          <p className="font-strong">No graphics to add</p>
          <p className="text-ink-2">Nothing in this cut to add graphics to.</p>
          <AskField placeholder="Ask for a graphic anyway" onSend={change} />
          <Button size="tool" disabled={locked} onClick={() => settle('skipped')}>
            Skip
          </Button>
        </>
      );
    if (isProposed)
      return (
        <>
          <Heading palette={view.palette}>{graphicsCount(shown.length)} on the storyboard</Heading>
          <Button
            size="tool"
            className="mb-1 -ml-2.5"
            icon={<Icon name="storyboard" size={14} />}
            title="Comment on a frame to change it"
            onClick={() => neighbour('storyboard')?.open(project, BOARD)}
          >
            Open the storyboard
          </Button>
          {rows}
          <AskField placeholder="Ask for a change, like no list at 14:52" onSend={change} />
          <div className="flex gap-1">
            <Button size="tool" kind="solid" disabled={locked} onClick={() => void buildNow()}>
              Build graphics
            </Button>
            <Button size="tool" disabled={locked} onClick={() => settle('skipped')}>
              Skip
            </Button>
          </div>
        </>
      );
    // Reached by a saved list that is no longer a proposal. Once it is settled as done, the button
    // for that goes, while the rows and the field for changes stay.
    return (
      <>
        <Heading palette={view.palette}>
          {graphicsCount(shown.length)} over the {what}
        </Heading>
        {rows}
        <AskField placeholder="Ask for a change, like calmer" onSend={change} />
        {view.settled !== 'done' && (
          <Button
            size="tool"
            kind="line"
            disabled={locked}
            title={isFootage ? 'Then the cut is done' : 'Then Clips & notes'}
            onClick={() => settle('done')}
          >
            Done
          </Button>
        )}
      </>
    );
  }

  // The failure is held back while a build is shown. Trying again sends the very words of the
  // failed job, so they keep the opening by which the job is recognised; that opening also decides
  // whether it runs as 'suggest' or as 'run'.
  return (
    <Fold title="Graphics" summary={graphicsLine(view, { build, isSuggesting: suggesting !== undefined }, isFootage)}>
      <div data-podcast-graphics className="pb-2">
        {body()}
        {failed && !build && (
          <p role="alert" data-graphics-failed className="mt-2 flex items-center gap-2 text-failed">
            <span className="min-w-0 flex-1">{failed.message || "Graphics couldn't be made this time."}</span>
            <Button
              size="tool"
              kind="line"
              disabled={locked}
              onClick={() => void send(isSuggesting(failed) ? 'suggest' : 'run', failed.ask ?? failed.instruction)}
            >
              Try again
            </Button>
          </p>
        )}
        <Problem>{problem}</Problem>
      </div>
    </Fold>
  );
}

/** How many there are, and the colours that they are drawn in. */
function Heading({ children, palette }: { children: ReactNode; palette: GraphicsView['palette'] }) {
  // Without a palette just the words are drawn. The dots are hidden from screen readers, as they
  // carry no text.
  return (
    <p className="mb-1 flex items-center gap-1 font-strong">
      <span className="mr-auto">{children}</span>
      {Object.entries(palette ?? {}).map(([name, colour]) => (
        <span
          key={name}
          aria-hidden
          style={{ backgroundColor: colour }}
          className="size-2.5 flex-none rounded-pill inset-ring inset-ring-line-strong"
        />
      ))}
    </p>
  );
}
