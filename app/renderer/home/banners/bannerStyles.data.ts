/** Before the banner's own styles: what it may rely on. */
export const baseStyles = `
*,*::before,*::after{box-sizing:border-box}
html,body{margin:0;height:100%;overflow:hidden}
:root{--font-sans:'Archivo Variable',system-ui,sans-serif;--ground:#f2f0ed;--ink:#26211b}
:root[data-chrome=night]{--ground:#201e1b;--ink:#f1eee9}
body{font:420 14px/1.45 var(--font-sans);background:var(--ground);color:var(--ink);-webkit-font-smoothing:antialiased;cursor:default;user-select:none}
h1,h2,h3,p{margin:0;font-weight:inherit;font-size:inherit}
button{font:inherit;color:inherit;border:0;background:none;padding:0}
img,video{display:block;max-width:100%}
.fill-film{fill:#fdfcfa}.fill-agent-eye{fill:#16130f}`;

/** After them: what it may not change. */
export const closingStyles = `
[data-action]{cursor:pointer}
:focus-visible{outline:2px solid var(--agent);outline-offset:2px}
:root[data-still] *{animation:none!important;transition:none!important}
@media (prefers-reduced-motion:reduce){*{animation:none!important;transition:none!important}}`;
