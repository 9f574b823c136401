// OpenGL as a rival of what draws through Direct3D: a context of its own with a square target, and programs.
#pragma once

#include "Win/Direct3D/GlContext.h"

#include <memory>
#include <string>
#include <utility>

class PlainGl
{
public:
    explicit PlainGl(GLsizei edge)
    {
        std::string missing;
        gl = GlContext::Create(missing);
        Use();
        GLuint framebuffer, buffers[2], array;
        glGenFramebuffers(1, &framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glGenRenderbuffers(2, buffers);
        glBindRenderbuffer(GL_RENDERBUFFER, buffers[0]);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_RGB8, edge, edge);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, buffers[0]);
        glBindRenderbuffer(GL_RENDERBUFFER, buffers[1]);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, edge, edge);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, buffers[1]);
        glViewport(0, 0, edge, edge);
        glGenVertexArrays(1, &array);
        glBindVertexArray(array);
    }

    void Use() { gl->Use(); }

    static GLuint Program(const std::string& vertex, const std::string& pixel)
    {
        const GLuint program = glCreateProgram();
        for (const auto& [kind, text] : {std::pair{GL_VERTEX_SHADER, &vertex}, std::pair{GL_FRAGMENT_SHADER, &pixel}})
        {
            const GLuint shader = glCreateShader(static_cast<GLenum>(kind));
            const char* source = text->c_str();
            glShaderSource(shader, 1, &source, nullptr);
            glCompileShader(shader);
            glAttachShader(program, shader);
            glDeleteShader(shader);
        }
        glLinkProgram(program);
        glUseProgram(program);
        return program;
    }

private:
    std::unique_ptr<GlContext> gl;
};
