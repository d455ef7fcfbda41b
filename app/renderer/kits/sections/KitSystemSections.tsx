/*
 * Draws the design system that kitSystemView reads from a kit: swatches of backgrounds and
 * gradients, a list of measures, and a small specimen of each component that has one. The caller
 * names the parts it wants, and a part without rows leaves no heading behind. Every swatch,
 * specimen fill and gradient behind glass goes through paint, which decides whether a CSS text
 * becomes a background image, a background colour or nothing at all. The values of a specimen have
 * already been tested in componentSpecimen, so they are set as styles directly.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { CSSProperties } from 'react';
import { inkOn } from '../colour.ts';
import { kitName, readable } from '../kitRecord.ts';
import type { Specimen } from './componentSpecimen.ts';
import { kitSystemView, type KitComponent, type Swatch } from './kitSystem.ts';

type Part = 'grounds' | 'shapes' | 'components';

/** What a site's own design system says of grounds, shapes and the things on its pages. */
export function KitSystemSections({ kit, parts }: { kit: BrandKit; parts: readonly Part[] }) {
  // Gradients serve twice: as swatches of their own among the grounds, and as the backdrop for
  // components that have a backdrop filter.
  const { components, gradients, grounds, tokens } = kitSystemView(kit);
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-4 text-tool">
      {parts.includes('grounds') && (
        <>
          <SwatchGrid title="Backgrounds" rows={grounds} />
          <SwatchGrid title="Gradients" rows={gradients} />
        </>
      )}
      {parts.includes('shapes') && tokens.length > 0 && (
        <section aria-label="Shapes and spacing">
          <h3 className="mb-1 text-ink-2">Shapes and spacing</h3>
          <dl>
            {tokens.map(({ name, value }) => (
              <div key={name} className="flex items-baseline justify-between gap-4 py-0.5">
                <dt className="flex-none">{name}</dt>
                <dd className="min-w-0 text-right font-mono text-ink-2 select-text">{value}</dd>
              </div>
            ))}
          </dl>
        </section>
      )}
      {parts.includes('components') && (
        <KitComponents
          rows={components}
          gradient={gradients.find(({ name }) => name === 'brand') ?? gradients[0]}
          brand={kitName(kit)}
        />
      )}
    </div>
  );
}

/**
 * The box is drawn even when paint gives it no style: “linear-gradient(red, blue)” becomes a
 * background image and “#eee” a background colour, while a text with “url(” or “image” leaves the
 * box blank above its name.
 */
function SwatchGrid({ rows, title }: { title: string; rows: readonly Swatch[] }) {
  if (rows.length === 0) return null;
  return (
    <section aria-label={title}>
      <h3 className="mb-1.5 text-ink-2">{title}</h3>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(120px,1fr))] gap-2">
        {rows.map(({ css, name }) => (
          <li key={name} className="min-w-0">
            <span className="block h-12 rounded-control inset-ring inset-ring-line" style={paint(css)} />
            <span title={name} className="mt-1 block truncate">
              {name}
            </span>
          </li>
        ))}
      </ul>
    </section>
  );
}

/** A picture's address in it would be fetched from wherever the kit names. */
const paint = (css: string): CSSProperties =>
  /url\(|image/i.test(css) ? {} : /gradient\(/i.test(css) ? { backgroundImage: css } : { backgroundColor: css };

interface KitComponentsProps {
  rows: readonly KitComponent[];
  /**
   * The one named “brand”, or else the first; undefined for a kit without gradients.
   */
  gradient: Swatch | undefined;
  brand: string;
}

/**
 * A component without a specimen still gets its name and description. The note about measured
 * styles appears only if at least one specimen is drawn.
 */
function KitComponents({ brand, gradient, rows }: KitComponentsProps) {
  if (rows.length === 0) return null;
  return (
    <section aria-label="Components">
      <h3 className="text-ink-2">Components</h3>
      {rows.some(({ specimen }) => specimen) && (
        <p className="text-ink-3">
          Styles measured on your site, on your own backgrounds. The font weights are your kit’s own; the typeface shown
          stands in for yours.
        </p>
      )}
      <ul className="mt-2 grid grid-cols-[repeat(auto-fill,minmax(210px,1fr))] gap-2.5">
        {rows.map(({ description, name, specimen }) => (
          <li key={name} className="min-w-0">
            {specimen && (
              <ComponentSpecimen
                specimen={specimen}
                gradient={gradient}
                name={readable(name)}
                brand={/nav/i.test(name) ? brand : undefined}
              />
            )}
            <b className="mt-1 block truncate font-strong">{readable(name)}</b>
            {description && <p className="text-ink-3">{description}</p>}
          </li>
        ))}
      </ul>
    </section>
  );
}

interface ComponentSpecimenProps {
  specimen: Specimen;
  gradient: Swatch | undefined;
  name: string;
  /**
   * Takes the place of the component's name as the sample text. It is given only where that name
   * contains “nav”, in capitals or not, so that a navigation bar shows the brand.
   */
  brand: string | undefined;
}

/**
 * The outer box is the ground and the inner span the component itself. The span may not outgrow
 * the box, so a component taller or wider than the specimen is cut to fit.
 */
function ComponentSpecimen({ brand, gradient, name, specimen }: ComponentSpecimenProps) {
  const { backdropFilter, border, fill, fillIsImage, fontWeight, ground, height, padding, radius, shadow, textColor } =
    specimen;
  // Glass shows what lies behind it.
  const behind = backdropFilter && gradient ? paint(gradient.css) : { backgroundColor: ground };
  return (
    <div
      role="img"
      aria-label={name}
      className="grid h-24 place-items-center overflow-hidden rounded-control bg-hover p-3 inset-ring inset-ring-line"
      style={behind}
    >
      <span
        className="flex max-h-full max-w-full items-center justify-center gap-3 truncate"
        style={{
          ...paint(fill),
          color: textColor ?? inkOn(fillIsImage ? (ground ?? '#fff') : fill),
          borderRadius: radius,
          minHeight: height,
          padding: padding ?? '8px 16px',
          border,
          boxShadow: shadow,
          backdropFilter,
          fontWeight,
        }}
      >
        {brand ?? name}
      </span>
    </div>
  );
}
