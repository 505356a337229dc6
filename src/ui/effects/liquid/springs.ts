type Motion = [position: number, velocity: number]

/** One semi-implicit Euler step of a damped spring with unit mass, stiffness `k` and damping `c`. */
export function springStep(
  position: number,
  velocity: number,
  target: number,
  k: number,
  c: number,
  dt: number,
): Motion {
  const next = velocity + (k * (target - position) - c * velocity) * dt
  return [position + next * dt, next]
}

/** In steps of at most 1/60 s, so that the spring stays stable over a long frame. */
export function springSteps(position: number, velocity: number, target: number, k: number, c: number, dt: number) {
  const steps = Math.max(1, Math.ceil(60 * dt))
  let motion: Motion = [position, velocity]
  for (let step = 0; step < steps; step += 1) motion = springStep(...motion, target, k, c, dt / steps)
  return motion
}
