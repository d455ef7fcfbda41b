/** Three banners as the maker writes them: one plays a video, one has a demo, one only stands there. */
export const launchBanners = (library: string) => [
  {
    featureFlag: 'desktop-transitions',
    label: 'Transitions between scenes',
    prefill: { ability: 'transition', text: 'Carry every scene into the next one.' },
    html: `
      <style>
        .b{position:relative;height:100%}.b video{width:100%;height:100%;object-fit:cover}
        .b div{position:absolute;inset:0;padding:20px 24px;background:linear-gradient(90deg,#000a,#0000 70%);color:#fdfcfa}
        .b h2{font-size:21px;font-weight:640;font-stretch:112%}.b p{margin:4px 0 12px}
        .b button{background:#fdfcfa;color:#16130f;border-radius:99px;padding:6px 14px;font-weight:560}
      </style>
      <div class="b"><video data-progress muted autoplay playsinline src="${library}pieces/3.webm"></video>
      <div><h2>One scene into the next</h2><p>Say what carries it.</p><button data-action="use">Try it</button></div></div>`,
  },
  {
    featureFlag: 'desktop-podcast',
    label: 'A podcast that cuts itself',
    prefill: { ability: 'podcast', text: 'Cut the episode to whoever speaks.' },
    html: `
      <style>
        .p{height:100%;padding:20px 24px;background:#2f5d4c;color:#f7efe0}.p h2{font-size:21px;font-weight:640;font-stretch:112%}
        .p ul{display:flex;gap:10px;padding:0;margin:14px 0;list-style:none}
        .p li{padding:7px 14px;border-radius:99px;background:#0003}.p li[data-zibbo-done]{background:#ffb35c;color:#16130f}
      </style>
      <div class="p"><h2>Who is speaking?</h2><p>Tell once, and every cut follows.</p>
      <ul><li data-zibbo-step="1">Ingrid</li><li data-zibbo-step="2">Mara</li>
      <li data-zibbo-step="3" data-zibbo-type="the wide one"><span data-zibbo-typed>And when both do?</span></li></ul>
      <i data-zibbo-home data-zibbo-label="Zibbo"></i></div>`,
  },
  {
    featureFlag: 'desktop-style-extract',
    label: 'Captions that light up',
    html: `
      <style>.s{height:100%;display:flex;align-items:center;gap:24px;padding:0 24px;background:#e8562c;color:#fff4e2}
      .s h2{font-size:21px;font-weight:640;font-stretch:112%;margin-bottom:10px}.s img{height:110px;border-radius:10px}
      .s button{background:#fff4e2;color:#16130f;border-radius:99px;padding:6px 14px;font-weight:560}</style>
      <div class="s"><img alt="" src="${library}pieces/9.webp"><div><h2>Captions that light up</h2>
      <button data-action="use" data-caption="neon">Use Neon</button>
      <button data-action="reference-video">From a video</button> <button data-action="open-catalog">Templates</button></div></div>`,
  },
];
