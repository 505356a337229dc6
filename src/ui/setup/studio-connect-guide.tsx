/*
 * Explains how to connect Studio, with a screen recording that gives way to written steps. Without
 * an address for the recording the steps show at once; otherwise the video shows until an error is
 * reported. That failure is remembered until the guide is mounted again, so the video does not
 * come back in between.
 */
import { useEffect, useRef, useState } from 'react'
import { MEDIA_ORIGIN } from '../../shared/build-settings.ts'
import { IconStudioAssistant } from '../base/icons.tsx'
import { Note } from '../controls/note.tsx'
import styles from './studio-connect-guide.module.css'

/**
 * Stays falsy when the build has no media origin, which selects the written steps.
 */
const STUDIO_ENABLE_VIDEO_BASE = MEDIA_ORIGIN && `${MEDIA_ORIGIN}/videos/studio-mcp/enable-mcp`

export const CONNECT_STEPS = { launch: 'Open Roblox Studio', connect: 'Connect to your place' }

/** Fetches nothing until it is on screen, and plays only while it is. */
function StudioEnableVideo({ base, onFail }: { base: string; onFail: () => void }) {
  const video = useRef<HTMLVideoElement>(null)
  // Goes from false to true once and stays there, so the sources remain in place when the video
  // leaves the screen.
  const [wasVisible, setWasVisible] = useState(false)
  const [isVisible, setIsVisible] = useState(false)
  // Set during render, so React renders again before it commits and the sources are in the
  // document when the play effect runs. The check on `wasVisible` stops this from repeating.
  if (isVisible && !wasVisible) setWasVisible(true)

  useEffect(() => {
    // One call can bring several changes; the last entry is the latest.
    const observer = new IntersectionObserver((entries) => setIsVisible(entries.at(-1)?.isIntersecting === true))
    if (video.current) observer.observe(video.current)
    return () => observer.disconnect()
  }, [])
  useEffect(() => {
    if (!isVisible) return video.current?.pause()
    // Only while no source has been chosen: loading again on each return to the screen would
    // restart the recording.
    if (!video.current?.currentSrc) video.current?.load()
    // A refused play leaves the recording paused; a broken one raises an error event.
    video.current?.play().catch(() => {})
  }, [isVisible])

  // Browsers generally let a muted video start without a click, which the effect above depends on.
  return (
    <video
      ref={video}
      className={styles.video}
      aria-label="Screen recording: turning on Enable Studio as MCP server in Roblox Studio"
      muted
      loop
      playsInline
      preload="none"
      onError={onFail}
    >
      {wasVisible &&
        ['mp4', 'webm'].map((type) => (
          <source key={type} src={`${base}.${type}`} type={`video/${type}`} onError={onFail} />
        ))}
    </video>
  )
}

/** How to switch Studio's MCP server on: a recording where the build has one and it plays, else the steps in words. */
export function McpHowToList({ lead, videoBase = STUDIO_ENABLE_VIDEO_BASE }: { lead: string; videoBase?: string }) {
  const [hasFailed, setHasFailed] = useState(false)
  return (
    <div className={styles.howTo}>
      <Note>{lead}</Note>
      {videoBase && !hasFailed ? (
        <StudioEnableVideo base={videoBase} onFail={() => setHasFailed(true)} />
      ) : (
        <ol className={styles.list}>
          <li>
            Open <IconStudioAssistant size={14} /> <strong>Assistant</strong> at the top right of the screen
          </li>
          <li>
            Open the <strong>⋯</strong> menu at the top right of the assistant window
          </li>
          <li>
            Click <strong>Manage MCP Servers</strong>
          </li>
          <li>
            Toggle on <strong>Enable Studio as MCP server</strong>
          </li>
        </ol>
      )}
      <Note>If it is on already, turn it off and on again.</Note>
    </div>
  )
}

export const StudioConnectGuide = () => (
  <ol className={styles.guide}>
    <li>
      <p className={styles.step}>{CONNECT_STEPS.launch}</p>
    </li>
    <li>
      <div>
        <p className={styles.step}>{CONNECT_STEPS.connect}</p>
        <McpHowToList lead="In Studio:" />
      </div>
    </li>
  </ol>
)
