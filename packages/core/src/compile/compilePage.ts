/**
 * Turns a project's page and the sub-compositions that it mounts into the one page that previews and renders load.
 *
 *     <head>
 *       <script data-vna-runtime="1">…</script>       the runtime, before every other script
 *       <script data-vna-generated>…</script>         __vnaVariables, getVariables() and, with mounts, __vnaMount()
 *       <style data-vna-mount="card-1">…</style>      a mount's styles, scoped to its root
 *       …the page's own head
 *     <body>
 *       <div data-composition-id="main" data-width data-height data-duration>
 *         <video id data-start data-duration data-end …>
 *         <div id="first" data-composition-src="scenes/card.html" data-start="2" data-duration="4"
 *              data-vna-mount="card-1" data-vna-host-composition-id="card">                       the host
 *           <div data-composition-id="card-1" data-vna-original-composition-id="card"
 *                data-composition-file="scenes/card.html">…</div>                                 its mounted root
 *       …the page's own scripts
 *       <script data-vna-generated>…</script>         the scripts of the mounts, last
 *
 * - Nothing is fetched at run time but media, fonts and outside scripts; all paths lead from the page's own folder.
 * - A mounted root has no `data-start`: it starts with its host, and the times inside it count from there.
 *   `createRuntimeStartTimeResolver` gives root seconds for every element.
 * - Each composition registers its paused timeline as `__timelines[ID]`, ID being the `data-composition-id` of the
 *   compiled page (scripts of a mount go on writing the id they know). The runtime seeks each on its root's own clock.
 * - Inside a mount, selectors, `document.querySelector…`, `getElementById`, `__vnaVariables` and `getVariables()` reach
 *   that mount alone.
 * - Elements keep the ids of their file; where one had to be changed, `data-vna-first-id` has the file's.
 */
export {};
