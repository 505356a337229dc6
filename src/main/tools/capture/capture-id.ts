let captureSeqCounter = 0

/** How Studio knows a capture: no other has this name while the application runs. */
export function captureId(kind = ''): string {
  captureSeqCounter += 1
  return `Tesselyn_${kind}${captureSeqCounter}`
}
