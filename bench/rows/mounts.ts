/*
 * Times the making of one page from a film that mounts the same scene a hundred times, beside
 * parsing and writing out the finished page. One untimed compile comes first, because the
 * reference needs its result.
 */
import { compilePage } from '@vantora/core/compile/compilePage.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { timed, type Measure } from '../figure.ts';

const MOUNTS = 100;

/**
 * The class, the id behind url(#glow), the variable and the timeline's name are the same in every
 * copy, so a hundred copies meet in one page.
 */
const scene = `<style>.line { color: var(--tint) } .mark { fill: url(#glow) }</style>
<div data-composition-id="card" data-duration="2" data-composition-variables='[{"id":"tint","type":"color","label":"Tint","default":"red"}]'>
  ${'<p class="line">A line of <b>words</b></p>'.repeat(20)}<svg><linearGradient id="glow"/><rect class="mark"/></svg>
</div><script>__timelines.card = gsap.timeline({ paused: true }).from('.line', { y: 20, stagger: 0.05 });</script>`;

export const measure: Measure = async () => {
  const hosts = Array.from(
    { length: MOUNTS },
    (_, at) => `<div data-composition-src="card.html" data-start="${at * 2}"></div>`,
  );
  const film = `<div data-composition-id="main" data-width="1920" data-height="1080">${hosts.join('\n')}</div>`;
  // Whatever path is asked for, the same scene comes from memory, so no disk time is in the
  // figure.
  const compile = () => compilePage(film, { readText: async () => scene }, { runtimeScript: '' });
  const { html } = await compile();
  const reference = await timed(5, () => new HtmlDocument(html).toString());
  const value = await timed(5, compile);
  return [
    {
      what: `Make one page of a film with ${MOUNTS} mounted scenes`,
      unit: 'ms',
      value,
      reference,
      beside: 'reading and writing that page',
    },
  ];
};
