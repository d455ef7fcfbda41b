/*
 * Stacks small sample screens in one box, each painted in a brand's two colours, with a caption
 * above. React renders the examples with the first one visible; showExample in idleLoop.ts then
 * changes opacity and caption straight in the DOM, by the data-rail attributes. Those props stay
 * the same from render to render, so React does not put them back. A typed site adds a screen of
 * its own, last in the box, which covers the examples.
 */
import { inkOn } from '../colour.ts';
import { readable } from '../kitRecord.ts';
import { exampleLooks, type ExampleLook } from './exampleLooks.data.ts';
import { captionOf } from './idleLoop.ts';
import type { TypedSite } from './useTypedSite.ts';

/** A film in the brands of others, and in the person's own as soon as there is one to name. */
export function ExampleRail({ site }: { site: TypedSite | null }) {
  // The name on the person's own screen starts from the host up to its first dot: `holm.example`
  // hands `holm` to readable.
  return (
    <div data-start-fade className="z-(--layer-sticky) grid justify-items-center gap-2 low:hidden">
      <p className="text-tool text-ink-3">
        {site && (
          <>
            {'Your kit · '}
            <b className="font-strong text-ink">{site.host}</b>
          </>
        )}
        {/* It stays: the examples go on behind the person's own. */}
        <span data-rail-caption="example" hidden={site !== null}>
          {captionOf(0)}
        </span>
      </p>
      <div aria-hidden className="relative h-[135px] w-[240px]">
        {exampleLooks.map((look, place) => (
          <SampleScreen key={look.name} look={look} mark={place} isShown={place === 0} />
        ))}
        {site && (
          <SampleScreen
            look={{ name: readable(site.host.split('.')[0]!), main: site.main, second: site.second ?? site.main }}
            mark="own"
            isShown
          />
        )}
      </div>
    </div>
  );
}

interface SampleScreenProps {
  look: ExampleLook;
  /**
   * Its place in exampleLooks, which showExample compares as a string, or `own`, which that
   * function passes over.
   */
  mark: number | 'own';
  /** From the start; then they take turns. */
  isShown: boolean;
}

function SampleScreen({ isShown, look: { main, name, second }, mark }: SampleScreenProps) {
  return (
    <div
      data-rail-sample={mark}
      className="absolute inset-0 overflow-hidden rounded-panel transition-opacity duration-300"
      style={{ backgroundColor: main, color: inkOn(main), opacity: isShown ? 1 : 0 }}
    >
      <p className="cut-wide absolute top-5 left-5 max-w-[80%] truncate text-[22px] leading-7">{name}</p>
      <p className="absolute bottom-5 left-5 text-read" style={{ color: inkOn(main) }}>
        Made in your brand
      </p>
      <i className="absolute right-0 bottom-0 h-1.5 w-full" style={{ backgroundColor: second }} />
    </div>
  );
}
