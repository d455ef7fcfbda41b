/*
 * Builds the page that a browser shows when a sign-in ends, together with the headers it has to be
 * sent with. The drawings, the style sheet and the app's name are fixed when the module loads;
 * each call adds the words of the result, a link back and a new nonce. The nonce stands both in
 * the markup and in the content security policy, so the html and headers of one call belong
 * together. The page loads nothing else: its pictures are inline SVG.
 */
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { randomBytes } from 'node:crypto';

export interface ResultWords {
  /**
   * Plain text, shown both as the tab's title and as the heading; loopbackPage escapes it.
   */
  title: string;
  help: string;
  /**
   * Picks the sign in the tile and the class of the body, which colours that sign red when false.
   */
  ok: boolean;
}

/** Opens the app, and nothing else. */
export const BACK_TO_APP = `${CHANNEL.linkSchemes[0]}://signed-in`;

/**
 * Goes into the markup unescaped, unlike the title and the help, so it must hold no HTML signs.
 */
const { name } = CHANNEL;
const mark = `<svg class="mark" viewBox="0 0 100 100" aria-hidden="true"><defs><linearGradient id="m" gradientUnits="userSpaceOnUse" x1="10" y1="14" x2="84" y2="84"><stop stop-color="#06e3fa"/><stop offset="1" stop-color="#4fdb5e"/></linearGradient></defs><path fill="url(#m)" d="M7.4 25.8Q5 17 14.2 17L27.7 17Q33 17 34.4 22.2L48.6 74.2Q51 83 41.8 83L28.3 83Q23 83 21.6 77.8ZM92.9 24.6Q95 17 87.1 17L72.6 17Q68 17 66.8 21.4L57 57.2Q56.6 58.8 57 60.4L62 78.6Q63.2 83 67.8 83L72.4 83Q77 83 78.2 78.6Z"/></svg>`;
/**
 * Paths for a 24 by 24 view box. They are open lines that show only because the .tile svg rule
 * gives them a stroke and no fill.
 */
const signs = { ok: 'M5 12.5l4.5 4.5L19 7.5', bad: 'M6.5 6.5l11 11M17.5 6.5l-11 11' };

/** First light over the water. */
const picture = `<svg viewBox="0 0 440 600" preserveAspectRatio="xMidYMid slice" aria-hidden="true"><defs><linearGradient id="s" x2="0" y2="1"><stop stop-color="#a99abb"/><stop offset=".55" stop-color="#e9b7a4"/><stop offset="1" stop-color="#f8dfae"/></linearGradient><linearGradient id="w" x2="0" y2="1"><stop stop-color="#e8bfa0"/><stop offset="1" stop-color="#6f6788"/></linearGradient><radialGradient id="g"><stop stop-color="#fff4cf"/><stop offset="1" stop-color="#fff4cf" stop-opacity="0"/></radialGradient></defs><path fill="url(#s)" d="M0 0h440v370H0z"/><circle cx="132" cy="300" r="150" fill="url(#g)"/><circle cx="132" cy="300" r="26" fill="#fffaf0"/><path fill="#a893ab" d="M0 370v-24q70-26 150-8t130-14q90-24 160 10v36z" opacity=".7"/><path fill="url(#w)" d="M0 370h440v230H0z"/><path stroke="#fff1cf" stroke-width="3" stroke-linecap="round" opacity=".55" d="M104 386h56M92 404h78M110 424h46M98 448h66M118 474h30"/><path fill="#3a3452" d="M246 372l14 26h116l22-26z"/><path fill="#f6ead8" d="M268 348h102v24H262zM286 328h66v20h-70z"/><path fill="#d9694b" d="M322 306h16v22h-16z"/><path stroke="#3a3452" stroke-width="4" stroke-dasharray="7 6" d="M274 360h92M290 338h58"/></svg>`;

/**
 * Colours are variables, so the dark scheme swaps them in one place; the red of a failure is set
 * apart and needs its own dark rule. The policy admits no font files, so Archivo appears only
 * where it is installed, and system-ui steps in elsewhere. Up to 600 pixels wide the picture is
 * hidden and the words take the full width.
 */
const sheet = `
:root { color-scheme: light dark; --ground: #f2f0ed; --ink: #201e1b; --ink-2: #57524b; --press: #e0dcd6; --solid: #201e1b; --on-solid: #f4f1ec; }
@media (prefers-color-scheme: dark) { :root { --ground: #201e1b; --ink: #ebe6de; --ink-2: #c8c1b6; --press: #34302b; --solid: #e6e0d6; --on-solid: #211e1a; } }
* { box-sizing: border-box; margin: 0; }
body { display: flex; min-height: 100vh; background: var(--ground); color: var(--ink); font: 15px/1.5 Archivo, system-ui, sans-serif; }
main { flex: 1; display: flex; flex-direction: column; align-items: flex-start; padding: 32px clamp(24px, 5vw, 56px) clamp(32px, 9vh, 96px); }
.name { display: flex; align-items: center; gap: 7px; font-weight: 650; }
.mark { width: 24px; height: 24px; }
.tile { display: grid; place-items: center; width: 48px; height: 48px; margin: auto 0 18px; border-radius: 50%; background: var(--press); }
.tile svg { width: 24px; fill: none; stroke: currentColor; stroke-width: 1.9; stroke-linecap: round; stroke-linejoin: round; }
.bad .tile { color: #a5301d; }
h1 { font-size: 29px; line-height: 1.2; font-weight: 640; font-stretch: 116%; letter-spacing: -0.01em; }
p { max-width: 42ch; margin: 6px 0 24px; color: var(--ink-2); }
a { padding: 8px 18px; border-radius: 999px; background: var(--solid); color: var(--on-solid); font-weight: 560; text-decoration: none; }
a:focus-visible { outline: 2px solid currentColor; outline-offset: 2px; color: var(--ink); background: none; }
aside { position: relative; width: 44%; }
aside > svg { position: absolute; width: 100%; height: 100%; }
aside .name { position: absolute; left: 18px; bottom: 18px; padding: 4px 10px 4px 7px; border-radius: 6px; background: rgb(20 17 14 / 0.72); color: #fff; font-size: 13px; font-weight: 560; }
aside .mark { width: 16px; height: 16px; }
@media (prefers-color-scheme: dark) { .bad .tile { color: #ff9a88; } }
@media (max-width: 600px) { aside { display: none; } }`;

/**
 * Turns each sign into its numeric entity, as < into &#60;. One pass covers them all, so the & of
 * a new entity is not escaped again. Single quotes stay as they are, so attributes that take such
 * text must use double quotes.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/** What the person's browser shows at the end of a sign-in. */
export function loopbackPage({ backHref, help, ok, title }: ResultWords & { backHref: string }) {
  // Made anew for each page; 18 bytes give 24 base64 characters with no padding.
  const nonce = randomBytes(18).toString('base64');
  // The script at the end swaps the address for a bare /, so the query with the code and state
  // does not stay in the address bar or in that history entry. Both it and the style block need
  // the nonce, or the browser would skip them.
  const html = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escaped(title)}</title>
<style nonce="${nonce}">${sheet}</style>
</head>
<body class="${ok ? 'ok' : 'bad'}">
<main>
<span class="name">${mark}${name}</span>
<span class="tile"><svg viewBox="0 0 24 24" aria-hidden="true"><path d="${signs[ok ? 'ok' : 'bad']}"/></svg></span>
<h1>${escaped(title)}</h1>
<p>${escaped(help)}</p>
<a href="${escaped(backHref)}">Back to ${name}</a>
</main>
<aside>${picture}<span class="name">${mark}${name} by Zentrik</span></aside>
<script nonce="${nonce}">history.replaceState(null, '', '/');</script>
</body>
</html>`;
  // With default-src at none, a new image, font or script needs its own entry in the policy before
  // it works. Closing the connection keeps a finished browser from holding the loopback server
  // open after close().
  const headers = {
    'content-type': 'text/html; charset=utf-8',
    'cache-control': 'no-store',
    'referrer-policy': 'no-referrer',
    connection: 'close',
    'content-security-policy': `default-src 'none'; script-src 'nonce-${nonce}'; style-src 'nonce-${nonce}'; frame-ancestors 'none'`,
  };
  return { html, headers };
}
