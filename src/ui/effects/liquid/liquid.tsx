import {
  type ComponentProps,
  createContext,
  type ReactElement,
  use,
  useImperativeHandle,
  useRef,
  useState,
} from 'react'
import { lazyModule, useLazyModule } from '../lazy-module.ts'
import type { GooLook, Silhouette } from './goo-layer.tsx'
import type { MoveTuning } from './settings.ts'

const gooModule = lazyModule(() => import('./goo-layer.tsx'))

/** Null until the group's goo layer is there, and undefined outside a group. */
const GooeyContext = createContext<Silhouette | null | undefined>(undefined)

function useGooeyContext(): Silhouette | null {
  const silhouette = use(GooeyContext)
  if (silhouette === undefined) throw new Error('<Gooey.Item> must be rendered inside a <Gooey> group.')
  return silhouette
}

function GooeyRoot(props: GooLook & ComponentProps<'div'>) {
  const { blur, contrast, fill, shadow, filterPadding, waviness, wavinessFreq, filter, ...rootProps } = props
  const { ref, style, children, ...attributes } = rootProps
  const goo = useLazyModule(gooModule)
  const [group, setGroup] = useState<HTMLDivElement | null>(null)
  const [silhouette, setSilhouette] = useState<Silhouette | null>(null)
  useImperativeHandle(ref, () => group as HTMLDivElement, [group])

  const look = { blur, contrast, fill, shadow, filterPadding, waviness, wavinessFreq, filter }
  return (
    <div ref={setGroup} style={{ position: 'relative', isolation: 'isolate', ...style }} {...attributes}>
      {goo && group && <goo.GooLayer group={group} onReady={setSilhouette} {...look} />}
      <GooeyContext value={silhouette}>{children}</GooeyContext>
    </div>
  )
}

/** Gives its one child, which paints no surface of its own, a blob that follows it on a spring. */
function LiquidItem({ move, children }: { move?: MoveTuning; children: ReactElement }) {
  const silhouette = useGooeyContext()
  const goo = useLazyModule(gooModule)
  const host = useRef<HTMLDivElement>(null)
  return (
    <>
      <div ref={host} style={{ display: 'contents' }}>
        {children}
      </div>
      {goo && silhouette && <goo.ItemBlob host={host} move={move} {...silhouette} />}
    </>
  )
}

/** Draws the surfaces of its items as one soft, merging shape behind its content. */
export const Liquid = Object.assign(GooeyRoot, { Item: LiquidItem })
