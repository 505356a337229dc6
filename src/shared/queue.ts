/** Runs steps one after another, in the order in which they came. A step that fails does not hold up the next. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <Result>(step: () => Result | Promise<Result>): Promise<Result> => {
    const result = last.then(step)
    last = result.catch(() => {})
    return result
  }
}
