/** How long encoding the longest motion clip, 20 frames of 400 × 225, holds the main process. */
import { performance } from 'node:perf_hooks'
import { encodeClip, type GifFrame } from '../src/main/capture/gif.ts'
import { median } from './compare.ts'

const [FRAMES, WIDTH, HEIGHT, ROUNDS] = [20, 400, 225, 5]

/** Moving gradients under grain. The more colours a frame has, the longer its palette takes. */
function frameOf(time: number, grain: number): GifFrame {
  // Each index is one byte, four to a pixel. Index 1605 is channel 1 of pixel 401, so x is 1 and y
  // is 1.0025. The row keeps its fraction, which only makes the gradient smoother.
  const rgba = new Uint8Array(WIDTH * HEIGHT * 4).map((_, at) => {
    const [channel, x, y] = [at % 4, (at >> 2) % WIDTH, (at >> 2) / WIDTH]
    // The alpha channel: all pixels are opaque.
    if (channel === 3) return 255
    // Each colour has its own wavelength, and the waves move five pixels from one frame to the
    // next.
    const wave = Math.sin((x + time * 5) / (40 + channel * 25)) + Math.cos(y / (60 - channel * 18))
    // The wave lies between −2 and 2, so it swings by 128 − grain, and the noise adds at most the
    // grain. The sum stays within 128 of the middle for any of the grains below. Larger values
    // would wrap around in a byte array.
    return 128 + wave * (64 - grain / 2) + (Math.random() * 2 - 1) * grain
  })
  return { rgba, width: WIDTH, height: HEIGHT }
}

async function measure(frames: GifFrame[]) {
  const start = performance.now()
  let [lastTick, heldMs] = [start, 0]
  function tick() {
    // While the encoder holds the thread no tick comes, so the longest gap between two ticks is
    // the longest hold.
    heldMs = Math.max(heldMs, performance.now() - lastTick)
    lastTick = performance.now()
  }
  const ticker = setInterval(tick, 1)
  const clip = await encodeClip(frames, 6000)
  // Called once by hand to count the stretch since the last tick. An encoder that never let the
  // timer in would otherwise show 0 ms.
  tick()
  clearInterval(ticker)
  return { heldMs, totalMs: performance.now() - start, bytes: clip?.bytes.length ?? 0 }
}

for (const [name, grain] of Object.entries({ 'smooth scene': 0, 'textured scene': 12, 'pure noise': 127 })) {
  // Made once for all rounds: each encodes the same noise, and making it is not timed.
  const frames = Array.from({ length: FRAMES }, (_, time) => frameOf(time, grain))
  const rounds = []
  for (let round = 0; round < ROUNDS; round += 1) rounds.push(await measure(frames))
  // Each figure has a median of its own, so the three may come from different rounds.
  const held = median(rounds.map(({ heldMs }) => heldMs)).toFixed(0)
  const total = median(rounds.map(({ totalMs }) => totalMs)).toFixed(0)
  const size = (median(rounds.map(({ bytes }) => bytes)) / 1024).toFixed(0)
  console.log(`${name}: held for at most ${held} ms at a time, ${total} ms in all, ${size} KB`)
}
