/*
 * Orders entries by how much their titles resemble a keyword. Each title is scored once before
 * sorting, and entries with equal scores keep their order, as the sort is stable.
 */
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import type { ProjectEntry } from './ProjectEntry.ts'

export function rankByKeyword<File extends ProjectFile>(keyword: string, items: ProjectEntry<File>[]): ProjectEntry<File>[] {
  if (!keyword) return items
  const scores = new Map(items.map((item) => [item, bigramSimilarity(keyword, item.title)]))
  return items.toSorted((left, right) => scores.get(right)! - scores.get(left)!)
}

/** Similarity of two texts, by their pairs of neighbouring letters: 1 for equal texts, 0 for nothing in common. */
export function bigramSimilarity(left: string, right: string): number {
  const [a, b] = [left, right].map((text) => text.replace(/\s+/g, ''))
  if (a === b) return 1
  // A single letter has no pairs, and two such texts would make the divisor below 0.
  if (a.length < 2 || b.length < 2) return 0
  const pairs = new Map<string, number>()
  for (const pair of getBigrams(a)) pairs.set(pair, (pairs.get(pair) ?? 0) + 1)
  let matches = 0
  for (const pair of getBigrams(b)) {
    const count = pairs.get(pair) ?? 0
    if (count === 0) continue
    // Use up one occurrence, so that repeated pairs count only as often as both texts have them:
    // "aaa" and "aa" share one, which gives 2 / 3.
    pairs.set(pair, count - 1)
    matches++
  }
  return (2 * matches) / (a.length + b.length - 2)
}

const getBigrams = (text: string) => Array.from({ length: text.length - 1 }, (_, index) => text.slice(index, index + 2))
