/*
 * Checks how stars are matched with the present data of their characters, and which face each
 * shows.
 */
import { expect, onTestFinished, test } from 'vitest'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { favoritesStore } from '../../shell/stores/favourites.ts'
import { reloadStars, starFace, stars } from './stars.ts'

test('a star shows what its character looks like now, or else when starred, and goes with a deleted one', () => {
  onTestFinished(() => {
    agentStore.reset()
    window.__rerevHomeSkillsCache = undefined
  })
  // Two stars share the id lan and differ only in type: one must take the agent's new look, the
  // other that of the cached friend.
  favoritesStore.add('agent', 'lan', '旧名', '', '/old.png')
  favoritesStore.add('rerev', 'lan', '阿岚', '__img__')
  favoritesStore.add('rerev', 'deleted elsewhere', '旧友')
  favoritesStore.add('agent', 'unlisted', '小满', '', '/kept.png')
  agentStore.agents.push({ id: 'lan', name: '新名', avatarImage: '/new.png' })
  // The list names lan alone, so the star of the other friend goes, while the unlisted agent keeps
  // its stored look.
  window.__rerevHomeSkillsCache = [{ slug: 'lan', name: '岚', avatar: '🌙' }]
  reloadStars()
  expect(stars.value.map((star) => [star.name, starFace(star).picture || starFace(star).glyph])).toEqual([
    ['新名', '/new.png'],
    ['岚', '🌙'],
    ['小满', '/kept.png'],
  ])
})
