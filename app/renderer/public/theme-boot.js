// Runs before anything paints, so that a dark launch never flashes light. `appearanceStore` takes over from here.
try {
  const stored = JSON.parse(localStorage.getItem('vna-desktop-appearance') ?? '{}');
  let chrome = Object(stored).chrome;
  if (chrome !== 'paper' && chrome !== 'night')
    chrome = matchMedia('(prefers-color-scheme: dark)').matches ? 'night' : 'paper';
  document.documentElement.dataset.chrome = chrome;
} catch {
  // Unreadable storage: the style sheets paint paper.
}

// Home's list is on its way while the page's code is read. `recentProjects` takes it.
globalThis.firstProjects = globalThis.desktop?.projects.list();
