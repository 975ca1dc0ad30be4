/** Returns the result of the work; undefined if it fails or takes too long. For results that are not essential. */
export async function inTime<Result>(work: Promise<Result> | undefined, milliseconds: number): Promise<Result | undefined> {
  const late = new Promise<undefined>((resolve) => setTimeout(() => resolve(undefined), milliseconds).unref())
  return Promise.race([work?.catch(() => undefined), late])
}
