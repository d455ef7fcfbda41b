/*
 * The camera that clip reels share: REEL_CAMERA. Everything in it follows from the film's time alone, so any frame can be
 * asked for in any order. A layer lives in reference coordinates (how it looks through the shot's first camera) at a
 * distance D0; a camera state has `cz` (how far it has come closer), `px`, `py` (pan and tilt, pixels) and `tx`, `ty`
 * (sideways travel, by which near things move more than far ones).
 */
(function () {
  'use strict';

  /** Lengths are pixels; F is the lens. */
  const camera = { FPS: 30, POST: 15, W: 1440, H: 1080, CX: 720, CY: 540, F: 1326.1 };

  const clamp = (value, low, high) => Math.min(high, Math.max(low, value));
  const lerp = (a, b, u) => a + (b - a) * u;

  /** The same vertical field of view at every size, so tables measured at a height of 1080 hold at any width. */
  function frame({ W, H, F } = {}) {
    if (W !== undefined) Object.assign(camera, { W, H, CX: W / 2, CY: H / 2 });
    camera.F = F ?? (1326.1 * camera.H) / 1080;
    return camera;
  }

  /** Time in steps, fifteen a second, for motion that is meant to be seen as steps. */
  const post = (t) => Math.floor(t * camera.POST + 0.0001) / camera.POST;

  /** A value measured for every frame from `f0` on. The last one holds from its own frame, so that nothing jumps. */
  function tab(table, key, t) {
    const values = table[key];
    const at = t * camera.FPS - table.f0;
    const i = Math.floor(at);
    if (i < 0) return values[0];
    if (i >= values.length - 1) return values[values.length - 1];
    return lerp(values[i], values[i + 1], at - i);
  }

  /** A value measured now and then: rows of a frame and its values. */
  function steps(table, t, column) {
    const at = t * camera.FPS;
    if (at <= table[0][0]) return table[0][column];
    const next = table.findIndex((row) => row[0] > at);
    if (next === -1) return table[table.length - 1][column];
    const [from, to] = [table[next - 1], table[next]];
    return lerp(from[column], to[column], (at - from[0]) / (to[0] - from[0]));
  }

  /** What was left of the way in each frame of a measured whip-in. */
  const LEFT = [
    1, 0.74, 0.575, 0.449, 0.358, 0.289, 0.227, 0.175, 0.133, 0.11, 0.088, 0.07, 0.056, 0.044, 0.033, 0.024, 0.016, 0.009,
    0.004, 0,
  ];
  function arrive(u) {
    const at = 19 * u;
    const i = Math.floor(at);
    return i >= 19 ? 1 : 1 - lerp(LEFT[i], LEFT[i + 1], at - i);
  }

  /** Share of a move that is done at a share of its time. */
  const PROF = {
    linear: (u) => u,
    arrive,
    exit3: (u) => u ** 3,
    push: (u) => u ** 1.9,
    swing: (u) => (u < 0.25 ? 0.354 * (u / 0.25) ** 3 : 0.354 + 0.646 * arrive((u - 0.25) / 0.75)),
    step: (u) => (u > 0 ? 1 : 0),
  };

  class Camera {
    constructor(stateAt, Dp) {
      this.at = stateAt;
      this.Dp = Dp;
    }
  }

  /** How far to come closer for something at distance Dp to look m times as large. */
  const closer = (m, Dp) => Dp * (1 - 1 / m);

  function camFromTable(table, Dp) {
    return new Camera(
      (t) => ({ cz: closer(tab(table, 'm', t), Dp), px: tab(table, 'px', t), py: tab(table, 'py', t), tx: 0, ty: 0 }),
      Dp,
    );
  }

  /** Moves add up, also where they overlap. */
  function camFromSegments(base, segments, Dp) {
    return new Camera((t) => {
      const state = { m: base.m, px: base.px || 0, py: base.py || 0, tx: base.tx || 0, ty: base.ty || 0 };
      for (const segment of segments) {
        const u = segment.dur > 0 ? clamp((t - segment.t0) / segment.dur, 0, 1) : t >= segment.t0 ? 1 : 0;
        if (u <= 0) continue;
        const part = PROF[segment.prof || 'swing'](u);
        for (const key of Object.keys(state)) if (segment[key]) state[key] += segment[key] * part;
      }
      return { cz: closer(state.m, Dp), ...state };
    }, Dp);
  }

  /** Where the camera's pan and travel shift whatever is d away. */
  function shiftAt({ px, py, tx, ty }, d) {
    return { x: px - ((tx || 0) * camera.F) / d, y: py - ((ty || 0) * camera.F) / d };
  }

  function project(state, x, y, D0) {
    const d = D0 - state.cz;
    const k = D0 / d;
    const shift = shiftAt(state, d);
    return { x: camera.CX + (x - camera.CX) * k + shift.x, y: camera.CY + (y - camera.CY) * k + shift.y, k };
  }

  function unproject(state, x, y, D0) {
    const d = D0 - state.cz;
    const k = D0 / d;
    const shift = shiftAt(state, d);
    return { x: camera.CX + (x - shift.x - camera.CX) / k, y: camera.CY + (y - shift.y - camera.CY) / k };
  }

  /** A video and the cut-out of its person, moved by one transform and blurred by one shutter. */
  class Plate {
    constructor(settings) {
      Object.assign(this, settings);
    }

    paint(cam, t) {
      const { D0, S0, refX, refY, refU, refV, padLeft = 0, padTop = 0 } = this;
      const corner = project(cam.at(t), refX - refU * S0, refY - refV * S0, D0);
      const s = S0 * corner.k;
      const place = (element, x, y) => {
        if (element) element.style.transform = `matrix(${s.toFixed(5)},0,0,${s.toFixed(5)},${x.toFixed(2)},${y.toFixed(2)})`;
      };
      place(this.el, corner.x, corner.y);
      place(this.personEl, corner.x + padLeft * s, corner.y + padTop * s);

      // What moves in a sixtieth of a second, as pixels a frame.
      const [a, b] = [cam.at(t - 1 / 120), cam.at(t + 1 / 120)];
      const [before, after] = [shiftAt(a, D0 - a.cz), shiftAt(b, D0 - b.cz)];
      const vx = ((after.x - before.x) * 0.5 * 120) / camera.FPS;
      const vy = ((after.y - before.y) * 0.5 * 120) / camera.FPS;
      // Coming closer smears outwards: as much as at 700 pixels from the middle.
      const vs = ((Math.abs(D0 / (D0 - b.cz) - D0 / (D0 - a.cz)) * 60) / camera.FPS) * 700;
      const dof = this.dof ? this.dof(t) : 0;
      const sx = Math.hypot(dof, 0.2 * Math.abs(vx), 0.1 * vs);
      const sy = Math.hypot(dof, 0.2 * Math.abs(vy), 0.1 * vs);
      const isBlurred = sx > 0.06 || sy > 0.06;
      const deviation = `${Math.max(sx, 0.02).toFixed(2)} ${Math.max(sy, 0.02).toFixed(2)}`;
      for (const [blur, element] of [
        [this.fPlate, this.clipEl],
        [this.fPerson, this.personClipEl],
      ]) {
        if (!blur) continue;
        blur.setAttribute('stdDeviation', deviation);
        if (element) element.style.filter = isBlurred ? `url(#${blur.parentNode.id})` : 'none';
      }
    }
  }

  /** Push-ins that follow one another closely become one slower push to where the last one goes. */
  function mergePushes(moves, { minGapS = 1.5 } = {}) {
    const merged = [];
    let open = null;
    for (const move of moves.map((one) => ({ ...one })).sort((one, other) => one.start - other.start)) {
      if (open && move.kind === 'push' && move.start < open.start + open.duration + minGapS) {
        open.duration = Math.max(open.duration, move.start + move.duration - open.start);
        open.zoom = move.zoom;
        continue;
      }
      merged.push(move);
      open = move.kind === 'push' ? move : null;
    }
    return merged;
  }

  window.REEL_CAMERA = Object.assign(camera, {
    frame,
    clamp,
    lerp,
    post,
    tab,
    steps,
    Camera,
    camFromTable,
    camFromSegments,
    project,
    unproject,
    PROF,
    Plate,
    mergePushes,
  });
})();
