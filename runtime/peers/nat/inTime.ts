/** Waits no longer than this for what is good to have: a failure and silence both give nothing. */
export async function inTime<Result>(work: Promise<Result> | undefined, milliseconds: number): Promise<Result | undefined> {
  const late = new Promise<undefined>((resolve) => setTimeout(() => resolve(undefined), milliseconds).unref())
  return Promise.race([work?.catch(() => undefined), late])
}
