/**
 * Measures two pieces of work against each other and prints the ratio of their medians. The
 * samples come in pairs, bare first, and each callback returns its own time in milliseconds. The
 * median sorts a copy, takes the upper of two middle values and gives NaN for an empty list. The
 * aim is only printed: missing it fails nothing.
 */
export const median = (values: number[]) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN

/** Takes both in turn, so that a busy moment of the machine meets both. */
export async function compare(
  name: string,
  { rounds, aim }: { rounds: number; aim?: number },
  ours: () => Promise<number>,
  bare: () => Promise<number>,
) {
  const times: number[] = []
  const bareTimes: number[] = []
  for (let round = 0; round < rounds; round += 1) {
    bareTimes.push(await bare())
    times.push(await ours())
  }
  const [time, bareTime] = [median(times), median(bareTimes)]
  const ratio = `${(time / bareTime).toFixed(2)} times${aim ? ` (aim: at most ${aim})` : ''}`
  console.log(`${name}: ${ratio}, ${time.toFixed(1)} ms against ${bareTime.toFixed(1)} ms`)
}
