/** Returns undefined if the work fails, or takes longer than this. For results that are not essential. */
export async function inTime<Result>(work: Promise<Result> | undefined, milliseconds: number): Promise<Result | undefined> {
  const late = new Promise<undefined>((resolve) => setTimeout(() => resolve(undefined), milliseconds).unref())
  return Promise.race([work?.catch(() => undefined), late])
}
