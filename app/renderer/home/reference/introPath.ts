/**
 * Measures three marked boxes inside `body` and sets two SVG curves and two dots between them. The
 * positions are fixed numbers, so it has to be called again when the layout changes. If a box is
 * absent, the drawing stays as it was.
 */
const drawMs = 420;
const secondLaterMs = 200;

/** Links the first step with the chosen way, and that with what comes of it. With a delay the line is drawn in. */
export function drawIntroPath(body: HTMLElement, delay?: number): void {
  const whole = body.getBoundingClientRect();
  const boxOf = (selector: string) => body.querySelector(selector)?.getBoundingClientRect();
  const [from, lane, result] = ['[data-intro-from]', '[data-intro-lane]', '[data-intro-result]'].map(boxOf);
  if (!from || !lane || !result) return;
  const middle = ({ height, top }: DOMRect) => top + height / 2 - whole.top;
  const link = (name: string, left: DOMRect, right: DOMRect, wait = 0) => {
    // With edges at 100 and 180 the bend is 140; both control points lie there, so the curve
    // leaves and arrives level.
    const [start, end] = [left.right - whole.left, right.left - whole.left];
    const bend = (start + end) / 2;
    const path = body.querySelector<SVGPathElement>(`[data-segment=${name}]`)!;
    path.setAttribute(
      'd',
      `M${start} ${middle(left)}C${bend} ${middle(left)} ${bend} ${middle(right)} ${end} ${middle(right)}`,
    );
    // Measured after the new `d` is set. One dash of this length, shifted by as much, hides the
    // line; shifting it to 0 draws it.
    const length = path.getTotalLength();
    path.style.strokeDasharray = String(length);
    for (const running of path.getAnimations()) running.cancel();
    if (delay !== undefined)
      path.animate([{ strokeDashoffset: length }, { strokeDashoffset: 0 }], {
        ...{ delay: delay + wait, duration: drawMs, easing: 'ease-out', fill: 'backwards' },
      });
  };
  const dot = (name: string, x: number, y: number) => {
    const circle = body.querySelector(`[data-dot=${name}]`)!;
    circle.setAttribute('cx', String(x));
    circle.setAttribute('cy', String(y));
  };
  link('a', from, lane);
  // Starts 200 ms after the first line, which is still being drawn.
  link('b', lane, result, secondLaterMs);
  dot('a', from.right - whole.left, middle(from));
  dot('b', result.left - whole.left, middle(result));
}
