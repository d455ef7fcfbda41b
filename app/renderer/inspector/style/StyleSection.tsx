/*
 * Builds the style rows for the chosen element: corners, outline, shadow, blend, two blurs,
 * overflow and mask. Styles are read once per render, overlaid with the values being tried, and
 * parsed into numbers and option names that the rows show. Edits go back through `looks`: `show`
 * for a preview, `write` for a commit, and `writeAtRest` for the stroke colour. Each row also
 * tells `Addable` whether its property is set, judged from the same parsed values.
 */
import { parseInsetClipPath } from '@vantora/core/contract/crop.ts';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useLooks } from '../../stage/useLooks.ts';
import { useStyles } from '../../stage/useStyles.ts';
import { useChosen } from '../chosen.ts';
import { Addable } from '../rows/Addable.tsx';
import { ColorButton } from '../../stage/ColorButton.tsx';
import { FlatSelect } from '../rows/FlatSelect.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { cornerNames, Corners } from './Corners.tsx';
import {
  blurOf,
  insetStyle,
  maskOf,
  maskStyle,
  pixelsOf,
  SHADOWS,
  shadowOf,
  strokeStyles,
  withBlur,
  type Mask,
  type Shadow,
} from '../../studio/layers/layerStyle.ts';

/**
 * A property has to be named here to be read from the element below; otherwise it appears in
 * `styles` only while it is being tried. The top side of the border is asked for beside the
 * shorthands because it is the fallback when a shorthand gives no usable value.
 */
const NAMES =
  'border-width border-top-width border-style border-top-style border-color border-top-color ' +
  'border-radius box-shadow mix-blend-mode filter backdrop-filter overflow clip-path width height ' +
  cornerNames.join(' ');

/**
 * Makes an option out of a CSS keyword: "dashed" becomes the value "dashed" with the label
 * "Dashed". The text must not be empty, since its first letter is taken unchecked.
 */
const word = (value: string) => ({ value, label: value[0]!.toUpperCase() + value.slice(1) });
const strokes = ['none', 'solid', 'dashed', 'dotted', 'double'].map(word);
const blends = ['normal', 'multiply', 'screen', 'overlay', 'darken', 'lighten'].map(word);
const overflows = ['visible', 'hidden', 'clip', 'auto', 'scroll'].map(word);
/**
 * "custom" has no entry in `SHADOWS`. It is listed so that the select has an option for a shadow
 * that matches no preset, and choosing it writes nothing.
 */
const shadows = [...Object.keys(SHADOWS), 'custom'].map(word);
/**
 * These are also the keys of the inset object, and their first letters label the four inset
 * fields.
 */
const sides = ['top', 'right', 'bottom', 'left'] as const;
/** The browser itself cuts them off at their edge. */
const REPLACED = new Set(['img', 'video', 'canvas', 'svg', 'iframe']);

/** The edge of a thing, what it throws and lets through, and what is cut off. */
export function StyleSection() {
  const { selection, refused } = useChosen();
  const looks = useLooks(selection);
  // Tried values are spread last so that they win over the read ones. Everything derived below
  // therefore follows a drag before anything is written.
  const styles: Readonly<Record<string, string | undefined>> = { ...useStyles(selection, NAMES), ...looks.tried };
  const disabled = refused !== null || !selection.capabilities.canEditStyles;
  // Spread into the controls to switch them off together. It is not the `own` prop of the rows,
  // which tells whether a value differs from its default.
  const own = { disabled };

  // The single corner field previews the shorthand, while the longhands in `styles` may still hold
  // the old radii, so a tried `border-radius` is looked at first. A radius that cannot be read as
  // pixels counts as 0.
  const radii = cornerNames.map((name) => pixelsOf(looks.tried['border-radius'] ?? styles[name]) ?? 0);
  // The measure against which inset and circle masks are read and written. Width and height fall
  // back to the bounding box where the style gives no pixels; the radius is that of the top left
  // corner alone.
  const box = {
    width: pixelsOf(styles.width) ?? selection.boundingBox.width,
    height: pixelsOf(styles.height) ?? selection.boundingBox.height,
    radius: radii[0]!,
  };
  // `??` lets a width of 0 stand as an answer, whereas the `||` in the next two lines also passes
  // over an empty string. With uneven borders the top side speaks for all four.
  const strokeWidth = pixelsOf(styles['border-width']) ?? pixelsOf(styles['border-top-width']) ?? 0;
  const strokeStyle = styles['border-style'] || styles['border-top-style'] || 'none';
  const strokeColor = styles['border-color'] || styles['border-top-color'] || 'rgba(255, 255, 255, 0.18)';
  const shadow = shadowOf(styles['box-shadow']);
  const blend = styles['mix-blend-mode'] || 'normal';
  const overflow = styles.overflow || 'visible';
  const clipPath = styles['clip-path'];
  const mask = maskOf(clipPath);
  const insets = parseInsetClipPath(clipPath ?? '', box);
  // The top inset stands for all sides in the slider. Insets of 10, 20, 10, 20 show as 10 there,
  // and moving the slider makes all four equal. Without a readable inset it is 0.
  const inset = insets?.top ?? 0;
  const blur = (name: 'filter' | 'backdrop-filter') => blurOf(styles[name]);

  // Makes one row for either blur property. The maximum grows to hold a value already beyond it:
  // with a usual limit of 40, a blur of 52.3 raises it to 53. `withBlur` is given the current text
  // of the property along with the new pixels, because what is written replaces the whole
  // property. Reset goes the same way with 0 pixels.
  const blurRow = (label: string, name: string, property: 'filter' | 'backdrop-filter', most: number) => ({
    name,
    isSet: blur(property) > 0,
    row: (
      <FlatSlider
        {...own}
        label={label}
        name={name}
        unit="px"
        min={0}
        max={Math.max(most, Math.ceil(blur(property)))}
        value={blur(property)}
        own={blur(property) > 0}
        onPreview={(pixels) => looks.show(property, withBlur(styles[property], pixels))}
        onCommit={(pixels) => looks.write({ [property]: withBlur(styles[property], pixels) })}
        onReset={() => looks.write({ [property]: withBlur(styles[property], 0) })}
      />
    ),
  });

  // Some rows need more than one value to agree. An outline counts as set when it has both a width
  // and a line, so committing a width while the line is "none" also writes "solid"; a border
  // without a style is not painted. "custom" is offered as a mask only while the current one is
  // custom, and picking it writes nothing. A single inset field keeps the other three sides: with
  // 10 all round, typing 30 for the left gives 10, 10, 10 and 30. Replaced elements never report
  // overflow as set.
  return (
    <FoldingSection title="Style">
      <Addable
        disabled={disabled}
        rows={[
          {
            name: 'Corners',
            isSet: radii.some((radius) => radius > 0),
            row: (
              <Corners
                disabled={disabled}
                radii={radii}
                onPreview={(now) => Object.entries(now).forEach(([name, value]) => looks.show(name, value))}
                onCommit={looks.write}
              />
            ),
          },
          {
            name: 'Outline',
            isSet: strokeWidth > 0 && strokeStyle !== 'none',
            row: (
              <>
                <PropertyRow name="Outline" own={strokeWidth > 0}>
                  <NumberField
                    {...own}
                    label="Stroke width"
                    showLabel={false}
                    unit=" px"
                    min={0}
                    max={200}
                    className="w-[52px]"
                    value={strokeWidth}
                    onPreview={(width) => looks.show('border-width', `${width}px`)}
                    onCommit={(width) =>
                      looks.write(strokeStyles(width, strokeStyle === 'none' ? 'solid' : strokeStyle))
                    }
                  />
                  <ColorButton
                    {...own}
                    label="Stroke color"
                    value={strokeColor}
                    onChange={(color) => looks.writeAtRest('border-color', color)}
                  />
                </PropertyRow>
                {strokeWidth > 0 && (
                  <FlatSelect
                    {...own}
                    label="Stroke style"
                    name="Line"
                    value={strokeStyle}
                    options={strokes}
                    own={strokeStyle !== 'solid'}
                    onChange={(style) => looks.write(strokeStyles(strokeWidth, style))}
                  />
                )}
              </>
            ),
          },
          {
            name: 'Shadow',
            isSet: shadow !== 'none',
            row: (
              <FlatSelect<string>
                {...own}
                label="Shadow"
                value={shadow}
                options={shadows}
                own={shadow !== 'none'}
                onChange={(chosen) =>
                  chosen !== 'custom' && looks.write({ 'box-shadow': SHADOWS[chosen as Exclude<Shadow, 'custom'>] })
                }
                onReset={() => looks.write({ 'box-shadow': 'none' })}
              />
            ),
          },
          {
            name: 'Blend',
            isSet: blend !== 'normal',
            row: (
              <FlatSelect
                {...own}
                label="Blend"
                value={blend}
                options={blends}
                own={blend !== 'normal'}
                onChange={(mode) => looks.write({ 'mix-blend-mode': mode })}
                onReset={() => looks.write({ 'mix-blend-mode': 'normal' })}
              />
            ),
          },
          blurRow('Layer blur', 'Blur', 'filter', 40),
          blurRow('Backdrop', 'Behind it', 'backdrop-filter', 60),
          {
            name: 'Overflow',
            isSet: overflow !== 'visible' && !REPLACED.has(selection.tagName),
            row: (
              <FlatSelect
                {...own}
                label="Overflow"
                value={overflow}
                options={overflows}
                own={overflow !== 'visible'}
                onChange={(way) => looks.write({ overflow: way })}
                onReset={() => looks.write({ overflow: 'visible' })}
              />
            ),
          },
          {
            name: 'Mask',
            isSet: mask !== 'none',
            row: (
              <>
                <FlatSelect<Mask>
                  {...own}
                  label="Mask"
                  value={mask}
                  options={[
                    ...(mask === 'custom' ? (['custom'] as const) : []),
                    'none' as const,
                    'inset' as const,
                    'circle' as const,
                  ].map((shape) => ({ ...word(shape), value: shape }))}
                  own={mask !== 'none'}
                  onChange={(shape) =>
                    shape !== 'custom' && looks.write({ 'clip-path': maskStyle(shape, clipPath, box) })
                  }
                  onReset={() => looks.write({ 'clip-path': 'none' })}
                />
                {mask === 'inset' && (
                  <>
                    <FlatSlider
                      {...own}
                      label="Mask inset"
                      name="All sides"
                      unit="px"
                      min={0}
                      max={Math.max(120, Math.ceil(inset))}
                      value={inset}
                      own={inset > 0}
                      onPreview={(all) => looks.show('clip-path', insetStyle(evenly(all), box.radius))}
                      onCommit={(all) => looks.write({ 'clip-path': insetStyle(evenly(all), box.radius) })}
                    />
                    <PropertyRow name="Inset" own={inset > 0}>
                      {sides.map((side) => (
                        <NumberField
                          {...own}
                          key={side}
                          label={side[0]!.toUpperCase()}
                          className="flex-1"
                          value={insets?.[side] ?? inset}
                          onPreview={(by) =>
                            looks.show(
                              'clip-path',
                              insetStyle({ ...(insets ?? evenly(inset)), [side]: by }, box.radius),
                            )
                          }
                          onCommit={(by) =>
                            looks.write({
                              'clip-path': insetStyle({ ...(insets ?? evenly(inset)), [side]: by }, box.radius),
                            })
                          }
                        />
                      ))}
                    </PropertyRow>
                  </>
                )}
              </>
            ),
          },
        ]}
      />
    </FoldingSection>
  );
}

/**
 * The same inset for all four sides: 12 gives top, right, bottom and left of 12. It can stand
 * below the component because it is first called during rendering, when the module has already
 * been evaluated.
 */
const evenly = (inset: number) => ({ top: inset, right: inset, bottom: inset, left: inset });
