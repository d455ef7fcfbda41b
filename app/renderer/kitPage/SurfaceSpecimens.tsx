/*
 * Draws the grounds, inks and text sizes of the design as one static section. The swatches come
 * from the list of class strings, while the ink and size samples are written out by hand, each
 * naming the class it shows.
 */
import { Section } from './Specimens.tsx';

/**
 * Each entry is the swatch's key, its classes and the source of its caption: "bg-stage text-film"
 * is drawn with both classes and captioned "stage". So entries must differ and begin with their
 * ground. They stand here in full because Tailwind finds class names by reading the source text.
 */
const surfaces = ['bg-ground', 'bg-side', 'bg-sunk', 'bg-field', 'bg-raised', 'bg-stage text-film'];

export function SurfaceSpecimens() {
  return (
    <Section title="Ground and ink" words="One sheet. Things lie on it; they are not boxed.">
      <div className="grid grid-cols-6 gap-1.5">
        {surfaces.map((look) => (
          <span
            key={look}
            className={`flex h-[54px] items-end rounded-[8px] px-2 py-1.5 text-micro inset-ring inset-ring-line ${look}`}
          >
            {look.replace('bg-', '').split(' ')[0]}
          </span>
        ))}
      </div>
      <p className="mt-3 flex flex-wrap items-baseline gap-x-4 gap-y-1 text-read">
        <span>ink, what you read</span>
        <span className="text-ink-2">ink-2, what supports it</span>
        <span className="text-ink-3">ink-3, what you look up</span>
        <span className="text-accent-ink">accent-ink, live</span>
        <span className="text-waiting">waiting</span>
        <span className="text-failed">failed</span>
      </p>
      <p className="mt-3 flex flex-wrap items-baseline gap-x-4 gap-y-1">
        <span className="cut-wide text-hero">hero 27</span>
        <span className="cut-wide text-title">title 17</span>
        <span className="text-prompt">prompt 16</span>
        <span className="text-body">body 14</span>
        <span className="text-read">read 13</span>
        <span className="text-tool">tool 12</span>
        <span className="text-micro">micro 11</span>
        <span className="font-mono text-micro">code 11</span>
        <span className="figures text-read">0:04.12</span>
      </p>
    </Section>
  );
}
