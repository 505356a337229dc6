/** Takes steps one after another, in the order in which they came and whatever became of the earlier ones. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <Result>(step: () => Result | Promise<Result>): Promise<Result> => {
    const result = last.then(step)
    last = result.catch(() => {})
    return result
  }
}
