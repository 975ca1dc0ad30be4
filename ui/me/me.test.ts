/*
 * Checks the grouping of games by age and the reading of the news feed on small records with fixed
 * dates, so that the result does not depend on the clock.
 */
import { expect, test } from 'vitest'
import { readNews } from './gameNews.ts'
import { groupByAge } from './groupByAge.ts'

const DAY = 24 * 60 * 60 * 1000

test('games are grouped by the time since they were played', () => {
  const play = (days: number) => ({ lastAccessDate: 100 * DAY - days * DAY })
  const [today, yesterday, before, old] = [play(0), play(1), play(2), play(50)]
  // The limits are inclusive: a game played exactly one day ago still belongs to today.
  expect(groupByAge([today, yesterday, before, old], 100 * DAY)).toEqual([
    ['instanceAge.today', [today, yesterday]],
    ['instanceAge.threeDay', [before]],
    ['instanceAge.older', [old]],
  ])
  expect(groupByAge([before], 100 * DAY)).toEqual([['instanceAge.threeDay', [before]]])
})

test('news are those of this game, the newest first, and lead to web pages alone', () => {
  const entry = { title: 'A', category: 'Minecraft: Java Edition', date: '2024-01-01', text: 'About it', readMoreLink: 'https://news.example/a' }
  const entries = [
    { ...entry, newsPageImage: { url: '/picture.png' } },
    { ...entry, category: 'Another game' },
    { ...entry, date: '2024-02-01', tag: 'News', readMoreLink: 'file:///etc/passwd', newsPageImage: { url: 'https://[' } },
  ]
  // The February entry comes first although it is last in the input. Its file link and unparsable
  // picture address become undefined, while the relative picture path is resolved against the news
  // host.
  expect(readNews({ version: 1, entries })).toMatchObject([
    { category: 'News', link: undefined, image: undefined },
    { image: 'https://launchercontent.mojang.com/picture.png', link: 'https://news.example/a', description: 'About it' },
  ])
  expect(readNews({ version: 2, entries })).toEqual([])
})
