// Draws the canvases of worker-canvas.html beside the page.
importScripts('shades.js');
onmessage = ({ data: [moving, counting] }) => {
  const pen = moving.getContext('2d');
  const draw = () => {
    pen.clearRect(0, 0, 300, 80);
    pen.fillStyle = shades[0];
    // At 1000 ms the square stands at x = 130.
    pen.fillRect((performance.now() / 2000) * 260, 20, 40, 40);
    requestAnimationFrame(draw);
  };
  draw();
  const marks = counting.getContext('2d');
  marks.fillStyle = shades[1];
  let count = 0;
  // Marks add up and are not cleared, so a missed tick leaves later pictures one short.
  setInterval(() => marks.fillRect((count += 1) * 14, 30, 10, 80), 100);
};
