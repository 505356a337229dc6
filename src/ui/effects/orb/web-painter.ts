/*
 * Computes one frame of a web on the unit sphere from size, time and options. Nodes come first,
 * since lines, dots and signals all read their positions. Lines measure distance between the
 * unprojected points but are drawn at the projected ones.
 */
import { frac, times } from '../numbers.ts'
import { finalizeFrame, type OrbLine, radiusScale } from './frame.ts'
import { BASE_PROFILES, type Painter } from './profiles.ts'
import { add, camera, distance, fibDir, hashD, normalize, scale, vnoise } from './space.ts'

const drift = (x: number, y: number) => 0.6 * (vnoise(x, y) - 0.5)

/** Drifting nodes, joined by lines that fade with distance, and signals that run from node to node. */
export const frameWeb: Painter = (size, t, opts) => {
  const p = { spread: 1, ...BASE_PROFILES.web, ...opts }
  const rs = radiusScale(size, p.rsPow)
  const see = camera(size, 0.8 * p.spread, 0.12 * t, 0.32)

  const nodes = times(p.nodeN, (i) => {
    const point = normalize(
      add(fibDir(i, p.nodeN), [
        drift(0.31 * i + 9, 0.24 * t),
        drift(0.53 * i + 27, 0.21 * t),
        drift(0.77 * i + 55, 0.27 * t),
      ]),
    )
    return { point, ...see(point) }
  })

  const lines: OrbLine[] = []
  const w = Math.max(0.6, p.lineW * rs)
  for (const [i, from] of nodes.entries()) {
    for (const to of nodes.slice(i + 1)) {
      // With `thr` at 0.72, nodes 0.36 apart get 0.5, and nodes 0.72 or more apart get no line.
      const nearness = 1 - distance(from.point, to.point) / p.thr
      if (nearness <= 0) continue
      const a = nearness * (0.3 + (0.55 * (from.depth + to.depth)) / 2)
      lines.push({ x1: from.x, y1: from.y, x2: to.x, y2: to.y, white: 0.42, a, w })
    }
  }

  const dots = nodes.map(({ x, y, z, depth }, i) => {
    const pulse = 1 + 0.25 * Math.sin(1.4 * t + 2.7 * i)
    return { x, y, z, r: (p.nodeR + p.nodeRDepth * depth) * pulse * rs, white: 0.55 - 0.45 * depth }
  })

  const signals = times(p.signals, (s) => {
    const phase = 0.55 * t + 7.31 * s
    // Hashing only the whole part of `phase` keeps both ends fixed for one trip, while
    // `frac(phase)` moves the signal along it.
    const pick = (seed: number) => nodes[Math.floor(p.nodeN * hashD(Math.floor(phase), seed))]
    const [from, to] = [pick(3.1 * s + 1.7), pick(5.7 * s + 4.2)]
    // Both picks can land on one node; that signal is then left out until its next trip.
    if (!from || !to || from === to) return []
    const { x, y, z, depth } = see(normalize(add(scale(from.point, 1 - frac(phase)), scale(to.point, frac(phase)))))
    return { x, y, z, r: (1.5 * p.nodeR + p.nodeRDepth * depth) * rs, white: 0.05, a: 0.5 + 0.5 * depth }
  })
  return finalizeFrame([...dots, ...signals.flat()], lines, p.rMin)
}
