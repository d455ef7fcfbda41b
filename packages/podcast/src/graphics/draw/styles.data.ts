/** `--k` is the one size that all others are counted in, and a part of the picture's shorter side. */
export const graphicStyles = `
  #graphics { position: absolute; inset: 0; isolation: isolate; overflow: hidden; container-type: size; color: var(--text); font-family: var(--body), sans-serif; }
  .g { position: absolute; box-sizing: border-box; }
  .g i { display: block; font-style: normal; }
  .g-panel { background: var(--panel); border-radius: calc(0.5 * var(--k)); padding: calc(1.2 * var(--k)) calc(1.6 * var(--k)); }
  .g-lower { left: var(--margin); bottom: var(--lower); max-width: calc(100% - 2 * var(--margin)); display: flex; }
  .g-name { padding: 0; overflow: hidden; }
  .g-bar { flex: none; width: calc(0.45 * var(--k)); background: var(--accent); }
  .g-column { display: flex; flex-direction: column; gap: calc(0.5 * var(--k)); padding: calc(1.1 * var(--k)) calc(2 * var(--k)) calc(1.2 * var(--k)) calc(1.4 * var(--k)); }
  .g-who { font: 650 calc(3 * var(--k))/1.05 var(--display), sans-serif; letter-spacing: -0.01em; word-spacing: 0.06em; }
  .g-role { font-size: calc(1.6 * var(--k)); font-weight: 500; line-height: 1.2; opacity: 0.8; }
  .g-title { min-width: min-content; display: flex; flex-direction: column; gap: calc(1.1 * var(--k)); padding: calc(1.7 * var(--k)) calc(2 * var(--k)) calc(1.9 * var(--k)); }
  .g-words { font: 700 calc(4.4 * var(--k))/1.04 var(--display), sans-serif; letter-spacing: -0.02em; text-wrap: balance; }
  .g-words span { display: inline-block; margin-right: 0.02em; }
  .g-rule { width: 28%; height: calc(0.45 * var(--k)); background: var(--accent); transform-origin: 0 50%; }
  .g-figure { align-items: center; gap: calc(1.1 * var(--k)); }
  .g-number { font: 700 calc(6 * var(--k))/0.95 var(--display), sans-serif; letter-spacing: -0.03em; font-variant-numeric: tabular-nums; color: var(--accent); }
  .g-upright .g-figure { flex-wrap: wrap; }
  .g-meaning { max-width: calc(15 * var(--k)); font-size: calc(1.7 * var(--k)); font-weight: 600; line-height: 1.2; text-wrap: balance; }
  .g-quote { display: flex; flex-direction: column; gap: calc(1.1 * var(--k)); padding: calc(1.6 * var(--k)) calc(2 * var(--k)) calc(1.8 * var(--k)); }
  .g-mark { height: calc(2.2 * var(--k)); font: 700 calc(5.5 * var(--k))/1 var(--display), sans-serif; color: var(--accent); }
  .g-said { font-size: calc(2.3 * var(--k)); font-weight: 600; line-height: 1.28; letter-spacing: -0.01em; text-wrap: balance; }
  .g-credit { display: flex; align-items: center; gap: calc(0.7 * var(--k)); font-size: calc(1.6 * var(--k)); font-weight: 500; }
  .g-credit i { width: calc(1.6 * var(--k)); height: calc(0.2 * var(--k)); background: var(--accent); }
  .g-chapter { left: var(--margin); top: 8%; max-width: calc(100% - 2 * var(--margin)); display: flex; align-items: center; gap: calc(1.1 * var(--k)); }
  .g-place { font: 700 calc(2.4 * var(--k))/1 var(--display), sans-serif; font-variant-numeric: tabular-nums; color: var(--accent); white-space: nowrap; }
  .g-line { align-self: stretch; width: calc(0.12 * var(--k)); background: var(--text); opacity: 0.25; }
  .g-topic { font: 700 calc(2.6 * var(--k))/1.1 var(--display), sans-serif; letter-spacing: -0.01em; word-spacing: 0.06em; }
  .g-list { flex-wrap: wrap; gap: calc(0.7 * var(--k)) calc(2 * var(--k)); }
  .g-upright .g-list { flex-direction: column; }
  .g-item { display: flex; align-items: baseline; gap: calc(0.7 * var(--k)); font-size: calc(1.8 * var(--k)); font-weight: 600; line-height: 1.2; }
  .g-item b { font: 700 calc(1.8 * var(--k))/1 var(--display), sans-serif; color: var(--accent); }
  .g-chart { display: flex; flex-direction: column; gap: calc(1.2 * var(--k)); }
  .g-heading { font: 700 calc(2.2 * var(--k))/1.1 var(--display), sans-serif; letter-spacing: -0.01em; word-spacing: 0.06em; text-wrap: balance; }
  .g-row { display: grid; grid-template-columns: 1fr auto; align-items: baseline; gap: calc(0.5 * var(--k)); font-size: calc(1.7 * var(--k)); font-weight: 600; }
  .g-row b { font: 700 calc(2.2 * var(--k))/1 var(--display), sans-serif; font-variant-numeric: tabular-nums; }
  .g-row i { grid-column: 1 / -1; height: calc(0.6 * var(--k)); background: var(--accent); border-radius: calc(0.15 * var(--k)); transform-origin: 0 50%; }
  .g-picture { object-fit: cover; border-radius: calc(0.5 * var(--k)); box-shadow: 0 0 0 calc(0.35 * var(--k)) var(--panel), 0 calc(0.8 * var(--k)) calc(3 * var(--k)) #0005; }
  .g-half { left: 0; top: 0; width: 50%; height: 100%; object-fit: cover; box-shadow: 0 0 calc(1 * var(--k)) #0006; }
  .g-pending { display: flex; flex-direction: column; align-items: center; justify-content: center; gap: calc(0.5 * var(--k)); padding: calc(1.5 * var(--k)); border: calc(0.22 * var(--k)) dashed #ffffff8c; border-radius: calc(0.5 * var(--k)); background: repeating-linear-gradient(-45deg, #1b1d22 0 calc(1 * var(--k)), #23262c 0 calc(2 * var(--k))); color: #fff; text-align: center; }
  .g-pending svg { width: calc(2.6 * var(--k)); height: calc(2.6 * var(--k)); }
  .g-pending b { font-size: calc(1.6 * var(--k)); font-weight: 600; }
  .g-pending span { font-size: calc(1.3 * var(--k)); font-weight: 500; color: #b9bdc6; }
  .g-behind { display: block; text-align: center; font: 700 15cqw/0.84 var(--display), sans-serif; letter-spacing: -0.03em; }
  .g-behind span { display: inline-block; }
  .g-matte { left: 0; top: 0; width: 100%; height: 100%; object-fit: contain; }
`;
